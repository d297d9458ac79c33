import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { fakeService } from '../backend/fakeService';
import { ProjectMembersStore } from './ProjectMembersStore';

beforeEach(() => vi.stubGlobal('dolva', fakeDolva().api));
afterEach(() => {
  ProjectMembersStore.getState().reset();
  vi.unstubAllGlobals();
});

test('a removed member keeps the name, also after a restart', async () => {
  const ben = { id: 'b', user_id: 'ben', full_name: 'Ben Stone', email: 'ben@office.test', avatar_url: null };
  const service = fakeService({ 'GET /projects/house/members': () => ({ items: [ben] }) });
  const { load, reset } = ProjectMembersStore.getState();
  const known = () => ProjectMembersStore.getState().people.ben?.full_name;
  await load('house');
  await vi.waitFor(() => expect(known()).toBe('Ben Stone'));

  service.answers['GET /projects/house/members'] = () => ({ items: [] });
  reset();
  await load('house');
  await vi.waitFor(() => expect(known()).toBe('Ben Stone'));
});

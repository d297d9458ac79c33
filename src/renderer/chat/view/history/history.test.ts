import { toast } from 'sonner';
import { afterEach, expect, test, vi } from 'vitest';
import { fakeService, refusal } from '../../../app/backend/fakeService';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { fakeDolva } from '../../../dev/fakeDolva';
import { removeChat, renameChat } from './chatActions';
import { matchesSearch } from './matchesSearch';
import { isPlaceholderTitle } from './TypedTitle';

afterEach(() => ProjectsStore.getState().reset());

test.each([
  ['  WALL   plan ', 'Plan of the walls', true],
  ['WALL plan', 'Wall sections', false],
  [' ', 'Stairs', true],
  ['ışık', 'IŞIK KUYUSU', true],
])('searching “%s” in “%s” matches: %s', (query, name, found) =>
  expect(matchesSearch(name, query)).toBe(found),
);

test('a title that replaces the default one appears letter by letter', () => {
  const placeholders = [
    'New chat',
    ' untitled ',
    'Untitled chat 3',
    'untitled-2',
    'New chat (4)',
    'New chat #5',
  ];
  const titles = ['New chat about walls', 'My new chat', 'Untitled 3 b', ''];
  expect([...placeholders, ...titles].filter(isPlaceholderTitle)).toEqual(placeholders);
});

test("renaming needs a new name, and a chat that can't be deleted stays", async () => {
  const chat = { id: 'a', name: 'Walls', updated_at: '', commands: [], model: null, reasoning_effort: null };
  vi.stubGlobal('dolva', fakeDolva().api);
  const service = fakeService({
    'PATCH /chats/a': () => ({ ...chat, name: 'Doors' }),
    'GET /chats/a/messages': () => ({ items: [] }),
    'GET /chats/a/runs': () => ({ items: [] }),
    'DELETE /chats/a': () => refusal(500, 'internal_error'),
  });
  ProjectsStore.setState({ chatsByProject: { p: [chat] } });
  const showError = vi.spyOn(toast, 'error');

  await renameChat(chat, '  ');
  await renameChat(chat, ' Walls ');
  expect(service.count('PATCH /chats/a')).toBe(0);
  await renameChat(chat, ' Doors ');
  await removeChat(chat);
  expect(showError).toHaveBeenCalledOnce();
  expect(ProjectsStore.getState().chatsByProject.p).toMatchObject([{ name: 'Doors' }]);
});

import { beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { resetAllStores } from '../auth/resetAllStores';
import { UiSettingsStore } from './UiSettingsStore';

const settings = () => UiSettingsStore.getState();
const filesOf = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ name: `${i}`, local_path: `/${i}`, size: 1 }));

beforeEach(() => {
  vi.stubGlobal('dolva', fakeDolva().api);
  UiSettingsStore.setState({ commandNotes: {}, autoApproved: [] });
});

test('notes written by another window are kept and shown', async () => {
  const theirs = { text: 'theirs', files: [] };
  await dolva.store.set('ui.commandNotes', { render: theirs, plan: theirs });
  settings().addCommandFiles('plan', filesOf(1));
  settings().setCommandText('check', 'mi');
  settings().setCommandText('check', 'mine');
  const all = {
    render: theirs,
    plan: { text: 'theirs', files: filesOf(1) },
    check: { text: 'mine', files: [] },
  };
  await vi.waitFor(() => expect(settings().commandNotes).toEqual(all));
  expect(await dolva.store.get('ui.commandNotes')).toEqual(all);
});

test('a note has up to twenty different files, and the number of rejected ones is returned', () => {
  expect(settings().addCommandFiles('plan', [...filesOf(25), ...filesOf(3)])).toBe(5);
  expect(settings().addCommandFiles('plan', filesOf(20))).toBe(0);
  expect(settings().commandNotes.plan?.files).toEqual(filesOf(20));
});

test('automatic approval applies only to the project in which it was chosen, also after a restart', async () => {
  await dolva.store.set('ui.approvalMode', ['site']);
  settings().setApprovalMode('house', 'auto');
  await vi.waitFor(() => expect(settings().autoApproved).toEqual(['site', 'house']));
  settings().setApprovalMode('site', 'ask');
  expect(['house', 'site', 'other', null].map(settings().approvalModeOf)).toEqual([
    'auto',
    'ask',
    'ask',
    'ask',
  ]);
  await vi.waitFor(async () => expect(await dolva.store.get('ui.approvalMode')).toEqual(['house']));
});

test('automatic approval ends when the user signs out', async () => {
  settings().setApprovalMode('house', 'auto');
  await vi.waitFor(async () => expect(await dolva.store.get('ui.approvalMode')).toEqual(['house']));
  resetAllStores();
  expect(settings().approvalModeOf('house')).toBe('ask');
  await vi.waitFor(async () => expect(await dolva.store.get('ui.approvalMode')).toEqual([]));
});

test('stored values of the wrong type are replaced by defaults', async () => {
  const page = { classList: { toggle() {} }, dataset: {}, style: {}, getBoundingClientRect() {} };
  vi.stubGlobal('document', { documentElement: page });
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  await dolva.store.set('ui.theme', 'blue');
  await dolva.store.set('ui.approvalMode', 'auto');
  await dolva.store.set('ui.subagentsEnabled', 0);
  await dolva.store.set('ui.commandNotes', { plan: { text: 4, files: [{ name: 'x' }] } });
  await settings().hydrate();
  expect(settings()).toMatchObject({
    theme: 'system',
    autoApproved: [],
    subagentsEnabled: true,
    commandNotes: {},
  });
});

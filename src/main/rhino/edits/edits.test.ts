import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import type { RhinoOp } from '../../../shared/cad/rhino/operations';
import { createRhinoCalls } from '../calls';
import { openRhino } from '../simulated/openRhino';
import { createRhinoEditing } from './edits';

async function begin() {
  const open = await openRhino();
  const { bridge, journals } = open;
  /** Expected revision of a watched document. Null if no page watches it. */
  const watched: { expectation: { session: string | null; counter: number } | null } = { expectation: null };
  const live = { rhinoEditExpectation: () => watched.expectation };
  const calls = { ...createRhinoCalls(bridge), ...createRhinoEditing({ bridge, journals, live }) };
  return { ...open, watched, calls };
}

test('an edit is sent with its expected revision, and leaves one journal entry whatever its result', async () => {
  const { rhino, path, calls, watched, journals, sent } = await begin();
  const { session, revision, serial } = rhino.document;
  const column = rhino.idOf('C-01');
  const batch = (key: string) => ({
    key,
    label: 'Delete',
    operations: [{ op: 'rh.delete', ids: [column] }] as const,
  });
  expect(await calls.rhinoOpsCall(path, batch('a'))).toMatchObject({ status: 'ok', result: { counter: 1 } });
  expect(sent('ops')[0]?.parameters).toEqual({ ...batch('a'), document: path });
  rhino.act('undo');

  watched.expectation = { session, counter: 1 };
  expect(await calls.rhinoOpsCall(path, batch('b'))).toMatchObject({ status: 'stale', ids: [column] });
  expect(sent('ops')[1]?.parameters).toMatchObject({ expected: { session, counter: 1 }, label: 'Delete' });
  expect(await calls.rhinoEditCall(path, 'redo', {})).toMatchObject({ status: 'ok' });
  const line = { document_serial: serial, source: 'editor', ids: [] };
  expect(await journals.readRhinoJournal(path)).toMatchObject([
    { ...line, kind: 'ops', label: 'Delete', result: 'applied', revision_before: revision },
    { ...line, kind: 'ops', label: 'Delete', result: 'stale' },
    { ...line, kind: 'redo', result: 'applied' },
  ]);
  // Pages may send an incomplete batch.
  const nothing = { key: 'c' } as unknown as ReturnType<typeof batch>;
  expect(await calls.rhinoOpsCall(path, nothing)).toMatchObject({ status: 'failed', code: 'bad_request' });
});

test('a user can change an object again before the page has heard of the last change, unless others have changed it', async () => {
  const { rhino, path, calls } = await begin();
  const [column, beam, wall] = ['C-01', 'B-01', 'C-02'].map((name) => rhino.idOf(name));
  const { session } = rhino.document;
  const hide = (id: string | undefined, hidden: boolean) =>
    calls.rhinoOpsCall(path, {
      key: crypto.randomUUID(),
      label: 'Hide',
      operations: [{ op: 'rh.visibility', ids: [id ?? ''], hidden }],
      expected: { session, counter: 0 },
    });
  const answers = [
    hide(column, true),
    hide(column, false),
    calls.rhinoEditCall(path, 'undo', {}),
    hide(column, false),
  ];
  expect((await Promise.all(answers)).map(({ status }) => status)).toEqual(['ok', 'ok', 'ok', 'ok']);
  rhino.act('move', { ids: [beam], by: [1, 0, 0] });
  expect(await hide(wall, true)).toMatchObject({ status: 'ok' });
  expect(await hide(column, true)).toMatchObject({ status: 'ok' });
  rhino.act('move', { ids: [column], by: [1, 0, 0] });
  expect(await hide(column, false)).toMatchObject({ status: 'stale', ids: [column] });
});

test('an undo takes back nothing that its user has not seen', async () => {
  const { rhino, path, calls } = await begin();
  const { session } = rhino.document;
  const undo = (counter: number) => calls.rhinoEditCall(path, 'undo', { expected: { session, counter } });
  const move = () => rhino.act('move', { ids: ['C-01'], by: [1, 0, 0] });
  move();
  move();
  expect(await undo(1)).toMatchObject({ status: 'stale' });
  // Rhino's user changes the document after the core has checked it.
  rhino.act('delay', { command: 'undo', ms: 300, times: 1 });
  const late = undo(2);
  await expect.poll(() => rhino.requests.at(-1)?.command).toBe('undo');
  move();
  expect(await late).toMatchObject({ status: 'stale' });
  const both = await Promise.all([undo(3), undo(3)]);
  expect(both.map(({ status }) => status)).toEqual(['ok', 'ok']);
});

test('a new object is also created if Rhino has been restarted meanwhile, unless it uses another object', async () => {
  const { path, calls } = await begin();
  const send = (operation: object) =>
    calls.rhinoOpsCall(path, {
      key: crypto.randomUUID(),
      label: 'Create',
      operations: [{ op: 'rh.create', ...operation } as RhinoOp],
      expected: { session: 'before', counter: 7 },
    });
  expect(await send({ kind: 'line', from: [0, 0, 0], to: [1, 0, 0] })).toMatchObject({ status: 'ok' });
  expect(await send({ kind: 'extrude', curve: 'a', vector: [0, 0, 1] })).toMatchObject({ status: 'stale' });
});

test('a change by others during an edit doesn’t count as known to the page', async () => {
  const { rhino, path, calls, sent } = await begin();
  const [moved, hidden] = ['C-01', 'C-02'].map((name) => rhino.idOf(name));
  const hide = (id: string | undefined) =>
    calls.rhinoOpsCall(path, {
      key: crypto.randomUUID(),
      label: 'Hide',
      operations: [{ op: 'rh.visibility', ids: [id ?? ''], hidden: true }],
      expected: { session: rhino.document.session, counter: 0 },
    });
  rhino.act('delay', { command: 'ops', ms: 200, times: 1 });
  const hiding = hide(hidden);
  await expect.poll(() => sent('ops')).toHaveLength(1);
  rhino.act('move', { ids: [moved], by: [1, 0, 0] });
  expect(await hiding).toMatchObject({ status: 'ok', result: { counter: 2 } });
  expect(await hide(moved)).toMatchObject({ status: 'stale', ids: [moved] });
});

test('edits are neither sent nor written to the journal while the agent works or the document is closed', async () => {
  const { rhino, home, path, calls, journals } = await begin();
  const state = join(home, 'Dolva', 'chats', '1', 'intermediate', 'rhino-state.json');
  mkdirSync(dirname(state), { recursive: true });
  writeFileSync(state, JSON.stringify({ busy: true, document_path: path }));
  const busy = { status: 'busy', message: 'Dolva is working in this model.' };
  expect(await calls.rhinoEditCall(path, 'undo', {})).toEqual(busy);
  expect(await calls.rhinoUiCall(path, 'select', { ids: [] })).toMatchObject({ status: 'ok' });

  rhino.act('plugin', { protocol: 2 });
  const offline = { status: 'offline', message: 'Open this model in Rhino to edit it here.' };
  expect([
    await calls.rhinoEditCall(path, 'undo', {}),
    await calls.rhinoUiCall(path, 'select', { ids: [] }),
    await calls.rhinoReadCall(path, 'snaps', { ids: [] }),
  ]).toEqual([offline, offline, offline]);
  expect(await journals.readRhinoJournal(path)).toEqual([]);
});

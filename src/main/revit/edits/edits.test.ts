import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { RevitLive } from '../live/live';
import { openRevit } from '../simulated/openRevit';
import { revitOpIds } from './batches';
import { createRevitEditing } from './edits';

async function begin() {
  const open = await openRevit();
  const { bridge, journals, home, path, revit } = open;
  const closeOp = vi.fn();
  const live = {
    markRevitEditorOp: vi.fn(() => closeOp),
    markRevitSave: vi.fn(() => () => {}),
    notePendingRevitUndo: vi.fn(),
    adoptRevitRevision: vi.fn(),
    noteRevitCreatedIds: vi.fn(),
  };
  // The cast is safe, because the edits use only these members.
  const edits = createRevitEditing({ bridge, journals, live: live as unknown as RevitLive });
  const send = (operation: object, more = {}) => {
    const operations = [{ key: 'one', ...operation }];
    const batch = { key: String(Math.random()), operations, label: 'Door', ...more };
    return edits.revitEditCall(path, 'ops', batch, revitOpIds(operations), 'revit.update');
  };
  const lines = async () =>
    (await journals.readRevitJournal(path)).map(({ t: _t, document_path: _path, ...line }) => line);
  const workAsAgent = () => {
    const folder = join(home, 'Dolva/chats/c1/intermediate');
    mkdirSync(folder, { recursive: true });
    const state = { busy: true, document_path: path, time: new Date().toISOString() };
    writeFileSync(join(folder, 'revit-state.json'), JSON.stringify(state));
  };
  const chair = revit.idOf('F-01');
  const move = { op: 'revit.update', element_ids: [chair], changes: { move: { by: [1, 0, 0] } } };
  return { ...open, edits, live, closeOp, send, lines, workAsAgent, chair, move };
}

test('an edit is written to the journal before and after it is sent, and reported to the live link', async () => {
  const { revit, live, closeOp, send, lines, chair, move } = await begin();
  const before = revit.document.revision;
  expect(await send(move)).toMatchObject({ status: 'ok', port: revit.port, result: { applied: true } });
  const after = revit.document.revision;
  const line = {
    document_serial: 1,
    source: 'editor',
    kind: 'ops',
    ids: [chair],
    op: 'revit.update',
    revision_before: before,
    label: 'Door',
  };
  const written = await lines();
  expect(written).toEqual([
    { ...line, result: 'requested' },
    { ...line, result: 'applied', revision_after: after },
  ]);
  expect(Object.keys(written[1] ?? {}).slice(4)).toEqual([
    'op',
    'result',
    'revision_before',
    'revision_after',
    'label',
  ]);
  expect(live.markRevitEditorOp).toHaveBeenCalledWith(expect.anything(), [chair]);
  expect(live.adoptRevitRevision).toHaveBeenCalledWith(expect.anything(), after);
  expect(closeOp).toHaveBeenCalledWith([]);

  const [level] = revit.document.levels();
  const data = { level: { id: level?.id }, line: { a: [1, -5, 0], b: [4, -5, 0] } };
  const made = await send({ op: 'revit.create', kind: 'Wall', data });
  expect(made).toMatchObject({ status: 'ok' });
  const [created] = closeOp.mock.lastCall?.[0] ?? [];
  expect(revit.document.elements.has(created)).toBe(true);
  expect(live.noteRevitCreatedIds).toHaveBeenCalledWith(expect.anything(), [created]);
  expect(revit.requests.some(({ parameters }) => JSON.stringify(parameters).includes('label'))).toBe(false);
});

test('a response with null for “nothing” reaches the page without it', async () => {
  const { bridge, send, move, chair } = await begin();
  const nothing = { created: null, readback: null, warnings: null, error: null, result: null };
  const reply = {
    results: [{ ...nothing, element_ids: [chair] }, null],
    warnings: [null],
    revision_after: null,
  };
  vi.spyOn(bridge, 'revitPost').mockResolvedValueOnce(reply);
  const result = { results: [{ element_ids: [chair] }, {}], warnings: [] };
  expect(await send(move)).toEqual({ status: 'ok', port: expect.any(Number), result });
});

test('while the agent works in the document, only queries are sent, and they leave no journal entry', async () => {
  const { send, lines, workAsAgent, move } = await begin();
  workAsAgent();
  expect(await send(move)).toEqual({ status: 'busy', message: 'Dolva is working in this model' });
  expect(await send({ op: 'revit.lookup', what: 'phases' })).toMatchObject({ status: 'ok' });
  expect(await lines()).toEqual([]);
});

test('each kind of refusal has its own result, and ends the mark on the live link', async () => {
  const { revit, live, closeOp, send, lines, move } = await begin();
  const old = revit.document.revision;
  revit.act('move', { ids: ['F-01'], by: [1, 0] });
  const current = revit.document.revision;
  const refusals = [
    [() => send(move, { expected: { revision: old } }), { status: 'stale', expected: old, current }],
    [
      () => send({ op: 'revit.delete', element_ids: [revit.idOf('IW-02')], cascade: 'refuse' }),
      { status: 'rejected', result: { results: [{ error: { code: 'cascade_refused' } }] } },
    ],
    [() => send({ op: 'revit.explode' }), { status: 'failed', httpStatus: 400, code: 'unsupported_kind' }],
    [
      () => {
        revit.act('dialog', { title: 'Save Project' });
        return send(move);
      },
      { status: 'dialog', title: 'Save Project' },
    ],
    [
      () => {
        revit.act('fail', { command: 'ops', code: 500 });
        return send(move);
      },
      { status: 'failed', httpStatus: 500, code: 'failed' },
    ],
    [
      () => {
        revit.act('dialog', { title: null });
        revit.act('token', { token: 'another' });
        return send(move);
      },
      {
        status: 'unauthorized',
        message: expect.stringMatching(/^Revit refused the request \(.*token is read/),
      },
    ],
  ] as const;
  for (const [ask, answer] of refusals) {
    closeOp.mockClear();
    expect(await ask()).toMatchObject(answer);
    expect(closeOp).toHaveBeenCalledWith([]);
  }
  expect(live.adoptRevitRevision).toHaveBeenCalledExactlyOnceWith(expect.anything(), current);
  const results = (await lines()).map(({ result }) => result);
  expect(results).toEqual(refusals.flatMap(() => ['requested', 'failed']));
});

test('undo and save use the revision of Revit if no other is known', async () => {
  const { revit, edits, path, live, lines, sent } = await begin();
  revit.act('move', { ids: ['F-01'], by: [1, 0] });
  const { revision } = revit.document;
  const body = { key: 'k', steps: 1, expected: { revision: null } };
  expect(await edits.revitEditCall(path, 'undo', body, [], 'revit.undo')).toMatchObject({ status: 'ok' });
  expect(sent('undo')).toMatchObject([{ parameters: { expected: { revision } } }]);
  expect(live.notePendingRevitUndo).toHaveBeenCalledWith(path, 'undo');
  await expect.poll(() => revit.document.revision).not.toBe(revision);
  expect(await edits.revitEditCall(path, 'undo', body, [], 'revit.undo')).toMatchObject({
    result: { posted: false },
  });
  expect(live.notePendingRevitUndo).toHaveBeenCalledOnce();
  expect(await edits.revitEditCall(path, 'save', { key: 's' }, [], 'revit.save')).toMatchObject({
    result: { saved: true },
  });
  const results = (await lines()).map(({ kind, result }) => `${kind} ${result}`);
  expect(results.filter((_line, place) => place % 2 === 1)).toEqual([
    'undo posted',
    'undo failed',
    'save applied',
  ]);
});

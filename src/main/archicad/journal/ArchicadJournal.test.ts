import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as realWait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { posixTest } from '../../../shell/testing/systems';
import {
  type ArchicadSimulator,
  startArchicadSimulator,
} from '../../../simulators/archicad/startArchicadSimulator';
import { tapirCall } from '../bridge';
import { createArchicadInstances } from '../instances';
import { testFacts } from '../testing/facts';
import type { ArchicadJournal } from './ArchicadJournal';
import type { ChangeSet } from './ChangeLog';
import { type ArchicadJournals, createArchicadJournals } from './journals';

let home: string;
let file: string;
let archicad: ArchicadSimulator;
let journals: ArchicadJournals;
const noteModelChanged = vi.fn();

/** Advances the fake clock until the check passes. Requests between the programs still take real time. */
async function eventually(check: () => unknown): Promise<void> {
  for (let turns = 0; turns < 1500; turns += 1) {
    try {
      await check();
      return;
    } catch {
      await vi.advanceTimersByTimeAsync(50);
      await realWait(1);
    }
  }
  await check();
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  noteModelChanged.mockClear();
  home = mkdtempSync(join(tmpdir(), 'journal-'));
  file = join(home, 'House.pln');
  archicad = await startArchicadSimulator({ port: 0, project: file });
  const facts = testFacts({ home, noteModelChanged });
  journals = createArchicadJournals(facts, createArchicadInstances(facts, [archicad.port]));
});

afterEach(async () => {
  await journals.stopAllJournals();
  await archicad.stop();
  vi.useRealTimers();
  rmSync(home, { recursive: true, maxRetries: 10 });
});

const WALL = 'IW-01';

interface Followed {
  readonly journal: ArchicadJournal;
  readonly sets: ChangeSet[];
  readonly events: string[];
}

async function follow(path = file): Promise<Followed> {
  const journal = await journals.acquireJournal(path, 'viewer');
  const followed: Followed = { journal, sets: [], events: [] };
  journal.onSet((set) => followed.sets.push(set));
  journal.onProject(({ event }) => followed.events.push(event));
  await journal.reconnect();
  // Waits for the check that follows each new connection.
  await journal.check('read');
  return followed;
}

const sent = (command: string) => archicad.requests.filter((request) => request.command === command);
/** Returns the number of element states that Archicad stores for Dolva. */
const keptStates = () => sent('CaptureElementState').length - sent('ReleaseElementState').length;
const guidOf = (id: string) =>
  [...archicad.house.elements.values()].find((element) => element.id === id)?.guid;
const movedBy = (guid: string | undefined) => ({
  elementsWithMoveVectors: [{ elementId: { guid }, moveVector: { x: 1, y: 0, z: 0 } }],
});
/** Moves an element as the agent's scripts and the editor do. Archicad doesn't report such changes. */
const moveByCommand = (id = WALL) => tapirCall(archicad.port, 'MoveElements', movedBy(guidOf(id)));

/** Posts a notification as the add-on does. Any program could send it. */
function post(body: object): Promise<void> {
  const [{ parameters } = {}] = sent('SetElementNotificationClient');
  const { port } = parameters as { port: number };
  return new Promise((resolve, reject) => {
    request({ host: '127.0.0.1', port, method: 'POST', path: '/element_notification', agent: false })
      .on('response', (response) => response.resume().on('end', resolve))
      .on('error', reject)
      .end(JSON.stringify(body));
  });
}

test('groups changes by the user into one numbered set, which is reported and written to the journal', async () => {
  const { journal, sets } = await follow();
  expect(journal.status()).toMatchObject({ state: 'live', tracking: true, port: archicad.port });
  archicad.act('move', { ids: [WALL], by: [1, 0] });
  archicad.act('draw', { like: ['IW-02'] });
  archicad.act('delete', { ids: ['IW-03'] });
  await eventually(() => expect(sets).toHaveLength(1));
  const [set] = sets;
  expect(set).toMatchObject({ source: 'archicad', counter: 1, checkpoint: false });
  expect(set?.modified).toContain(guidOf(WALL));
  expect([set?.added.length, (set?.deleted.length ?? 0) > 0]).toEqual([1, true]);
  expect(journal.revision()).toMatchObject({ revision: set?.revision, counter: 1 });
  expect(noteModelChanged).toHaveBeenCalledWith(file, 'archicad');
  await eventually(async () => {
    const [line] = await journals.readJournalTail(file);
    expect(line).toMatchObject({ writer: 'desktop', kind: 'change', revision_after: set?.revision });
  });
});

test('returns ids in journal lines of scripts in upper case', async () => {
  const id = guidOf(WALL) ?? '';
  await journals.appendJournalLine(file, { ids: [id.toLowerCase()] });
  expect(await journals.readJournalTail(file)).toMatchObject([{ ids: [id] }]);
});

test('a check finds unreported changes and determines who made them', async () => {
  const { journal } = await follow();
  await moveByCommand();
  expect(await journal.check('read')).toMatchObject({ source: 'archicad', checkpoint: true });
  expect(await journal.check('read')).toBeNull();

  const edit = journal.noteEditorOp([WALL, guidOf(WALL) ?? ''], 'ac.move', 'Move');
  await moveByCommand();
  edit.end();
  const set = await journal.check('write');
  expect(set).toMatchObject({ source: 'editor', op: 'ac.move', label: 'Move' });
  expect(set?.modified).toContain(guidOf(WALL));
  expect(journal.changesSince(1, journal.revision().session)).toMatchObject({ complete: true, sets: [set] });
  expect(keptStates()).toBe(1);
});

test('periodic checks don’t list reported changes again', async () => {
  const { sets } = await follow();
  archicad.act('move', { ids: [WALL], by: [1, 0] });
  await eventually(() => expect(sets).toHaveLength(1));
  const looks = sent('CaptureElementState').length;
  await eventually(() => expect(sent('CaptureElementState').length).toBeGreaterThan(looks + 1));
  expect(sets).toHaveLength(1);
  await moveByCommand('IW-02');
  await eventually(() => expect(sets).toHaveLength(2));
  expect(sets[1]?.modified).not.toContain(guidOf(WALL));
});

test('a journal line of the agent’s script attributes the change to the agent', async () => {
  const { journal, sets } = await follow();
  await journals.appendJournalLine(file, { kind: 'opened' });
  await vi.advanceTimersByTimeAsync(1500);
  await moveByCommand();
  const line = {
    writer: 'script',
    source: 'agent',
    ids: [guidOf(WALL)],
    op: 'move',
    label: 'Shift the wall',
  };
  await journals.appendJournalLine(file, line);
  await eventually(() => expect(sets).toMatchObject([{ source: 'agent', label: 'Shift the wall' }]));
  expect(journal.status().agentBusy).toBe(false);
});

test('knows from the start that the agent is working in the project', async () => {
  const folder = join(home, 'Dolva/chats/one/intermediate');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'archicad-state.json'), JSON.stringify({ busy: true, project: file }));
  const journal = await journals.acquireJournal(file, 'viewer');
  expect(journal.status().agentBusy).toBe(true);
});

test('a project is unmodified after saving, even if the next check finds earlier edits', async () => {
  const { journal, sets } = await follow();
  await moveByCommand();
  archicad.act('save');
  await eventually(() => expect(sets).toHaveLength(1));
  await eventually(async () => expect(await journal.version()).toMatchObject({ saves: 1, modified: false }));
  archicad.act('move', { ids: [WALL], by: [1, 0] });
  await eventually(async () => expect(await journal.version()).toMatchObject({ modified: true }));
});

test('follows a reopened project in a new session', async () => {
  const { journal, events } = await follow();
  const { session } = journal.revision();
  archicad.act('close');
  await eventually(() => expect(journal.status().message).toBe('The project was closed in Archicad.'));
  expect(journal.revision()).toMatchObject({
    counter: null,
    revision: expect.stringMatching(/^offline\.0\./),
  });

  archicad.act('open', { path: file });
  await eventually(() => expect(journal.status().state).toBe('live'));
  expect(journal.revision().counter).toBe(1);
  expect(journal.changesSince(0, session)).toMatchObject({ complete: false, sets: [] });
  await eventually(async () =>
    expect(await journals.readJournalTail(file)).toMatchObject([{ kind: 'opened', ids: [] }]),
  );
  expect(events).toEqual(['Close', 'Open']);
});

test('doesn’t record changes of another project that was opened instead', async () => {
  const { journal, sets, events } = await follow();
  archicad.act('delay', { command: 'GetProjectInfo', ms: 100, times: 1 });
  archicad.act('open', { path: join(home, 'Barn.pln') });
  archicad.act('move', { ids: [WALL], by: [1, 0] });
  await eventually(() => expect(journal.status().message).toMatch(/^The project is not open in Archicad/));
  archicad.act('open', { path: file });
  await eventually(() => expect(journal.status().state).toBe('live'));
  // The project may be found open before Archicad reports its opening.
  await eventually(() => expect(events).toEqual(['Open']));
  await vi.advanceTimersByTimeAsync(3000);
  expect(sets).toEqual([]);
});

test('a project that is saved under another name counts as another project', async () => {
  const { journal } = await follow();
  archicad.act('rename', { path: join(home, 'Villa.pln') });
  await eventually(() => expect(journal.status()).toMatchObject({ state: 'offline', port: null }));
});

test('attributes an edit to the editor even if a dialog delays the check', async () => {
  const { journal, sets } = await follow();
  const edit = journal.noteEditorOp([guidOf(WALL) ?? ''], 'ac.move', 'Move');
  await moveByCommand();
  edit.end();
  archicad.act('dialog', { title: 'Wall Settings' });
  expect(await journal.check('write')).toBeNull();
  archicad.act('dialog', { title: null });
  await eventually(() => expect(sets).toMatchObject([{ source: 'editor', label: 'Move' }]));
});

test('a dialog that opens during a reconnection doesn’t end the connection', async () => {
  const { journal } = await follow();
  const dialog = { code: 4001, message: 'The command can’t run now (modal dialog: Save As)' };
  archicad.act('fail', { command: 'SetElementNotificationClient', ...dialog });
  await journal.reconnect();
  expect(journal.status().state).toBe('live');
});

test('an event alone doesn’t prove that a project was closed or opened', async () => {
  const { journal, events } = await follow();
  const { session } = journal.revision();
  await post({ projectEvent: { event: 'Close' } });
  const asked = sent('GetProjectInfo').length;
  await eventually(() => expect(sent('GetProjectInfo').length).toBeGreaterThan(asked + 10));
  expect(journal.status().state).toBe('live');
  archicad.act('move', { ids: [WALL], by: [1, 0] });
  await eventually(() => expect(journal.revision()).toMatchObject({ session, counter: 1 }));
  expect(events).toEqual([]);
});

test('tracking begins as soon as Archicad can store element states', async () => {
  archicad.act('fail', { command: 'CaptureElementState', code: 7, message: 'Busy' });
  const { journal } = await follow();
  expect(journal.status()).toMatchObject({ state: 'live', tracking: false });
  expect(journal.status().message).not.toContain('until');
  await vi.advanceTimersByTimeAsync(30_000);
  await eventually(() => expect(journal.status().tracking).toBe(true));
});

test.each([
  ['a failed check keeps the session', 'CaptureElementState', 'Out of memory', true],
  ['a lost state begins a new session', 'GetElementChangesSince', 'The element state does not exist', false],
])('checks: %s', async (_name, command, message, isKept) => {
  const { journal } = await follow();
  await journal.check('read');
  const { session } = journal.revision();
  await moveByCommand();
  archicad.act('fail', { command, code: 7, message });
  expect(await journal.check('read')).toBeNull();
  await eventually(() => expect(journal.status().tracking).toBe(true));
  expect(journal.revision().session === session).toBe(isKept);
  if (isKept) expect(await journal.check('read')).toMatchObject({ checkpoint: true });
  await journals.stopAllJournals();
  // The failed capture created no state.
  expect(keptStates()).toBe(isKept ? 1 : 0);
  expect(sent('RemoveElementNotificationClient')).toHaveLength(1);
});

posixTest('all paths to a project share one journal, which ends with its last owner', async () => {
  const link = join(home, 'Link.pln');
  symlinkSync(file, link);
  const [first, second] = await Promise.all([
    journals.acquireJournal(file, 'viewer'),
    journals.journalFor(link, 'index'),
    journals.journalFor(file, 'index'),
  ]);
  expect(second).toBe(first);
  // While a project is being saved, its file is missing for a moment.
  rmSync(file);
  journals.releaseJournal(link, 'index');
  expect(journals.runningJournal(file)).toBe(first);
  journals.releaseJournal(file, 'viewer');
  expect(journals.runningJournal(link)).toBeNull();
});

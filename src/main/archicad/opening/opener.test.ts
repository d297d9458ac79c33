import { basename, join, resolve } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { saveProjectFile } from '../../../simulators/archicad/projectFile';
import {
  type ArchicadSimulator,
  startArchicadSimulator,
} from '../../../simulators/archicad/startArchicadSimulator';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { ended, recordPrograms } from '../../os/testing/recordPrograms';
import { createArchicadCalls } from '../calls';
import { type ArchicadInstance, type ArchicadInstances, createArchicadInstances } from '../instances';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import { answerAsArchicad, answered, done } from '../testing/answerAsArchicad';
import { testFacts } from '../testing/facts';
import { type ArchicadOpened, createArchicadOpener } from './opener';
import { projectFileVersion } from './projectVersion';

const PATH = resolve('/plans/House.pln');
const CANCELLED = { ok: false, result: { status: 'failed', message: 'Cancelled.', path: PATH } };
const APP = '/Applications/Graphisoft/Archicad 28/Archicad 28.app';

const idle: ArchicadInstance = {
  port: 1,
  archicad: 28,
  tapir: true,
  busy: false,
  wait: null,
  lastProject: null,
  empty: false,
  addon: null,
  projectPath: null,
  projectName: null,
};
const empty: ArchicadInstance = { ...idle, empty: true };
const withProject = (path: string, port = 1): ArchicadInstance => ({
  ...idle,
  port,
  projectPath: path,
  projectName: basename(path, '.pln'),
});
const withDialog: ArchicadInstance = { ...idle, busy: true, wait: { reason: 'dialog', dialog: 'Save As' } };

/** Simulates a Mac on which a test can change things while the opener waits. */
function desk() {
  const mac = {
    running: [] as readonly ArchicadInstance[],
    pids: [] as readonly number[],
    /** Called when Archicad is started. */
    onStart: () => {},
    /** The reason why no Archicad can open the project's file. */
    problem: null as string | null,
    /** Whether Dolva finds an installed Archicad. */
    isInstalled: true,
  };
  const { calls, runProcess } = recordPrograms((line) => {
    if (line.startsWith('/bin/ps')) {
      return ended(mac.pids.map((pid) => `${pid} ${APP}/Contents/MacOS/Archicad\n`).join(''));
    }
    mac.onStart();
    return ended();
  });
  const facts = testFacts({ platform: 'darwin', runProcess });
  const archicad = { version: 28, program: APP };
  const instances: ArchicadInstances = {
    ...createArchicadInstances(facts, []),
    archicadInstances: async () => mac.running,
    archicadVersionCheck: async () => ({
      archicad: mac.isInstalled ? archicad : null,
      fileVersion: 27,
      several: false,
      problem: mac.problem,
    }),
  };
  const opener = createArchicadOpener(facts, { instances, journals: { runningJournal: () => null } });
  const messages: string[] = [];
  const hints: (string | undefined)[] = [];
  const open = (signal?: AbortSignal) =>
    opener.ensureArchicadDocument(
      PATH,
      (message, hint) => {
        messages.push(message);
        hints.push(hint);
      },
      signal,
    );
  const starts = () => calls.filter((line) => line.startsWith('/usr/bin/open'));
  return { mac, facts, opener, open, messages, hints, starts };
}

const later = (seconds: number, act: () => void) => void setTimeout(act, seconds * 1000);

/** Advances the fake clock until the opening has ended. */
async function after(answer: Promise<ArchicadOpened>): Promise<ArchicadOpened & { seconds: number }> {
  const began = Date.now();
  let settled = false;
  const end = () => {
    settled = true;
  };
  answer.then(end, end);
  while (!settled) await vi.advanceTimersByTimeAsync(500);
  return { ...(await answer), seconds: Math.round((Date.now() - began) / 1000) };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('uses a project that is already open', async () => {
  const { mac, open, starts, messages } = desk();
  mac.running = [withProject('/plans/Barn.pln'), withProject('/plans/house.pln', 2)];
  expect(await open()).toMatchObject({ ok: true, opened: 'held', instance: { port: 2 } });
  expect(starts()).toEqual([]);
  expect(messages).toEqual(['Looking for Archicad…']);
});

test.each<[string, readonly ArchicadInstance[], readonly number[], string, string]>([
  ['none', [], [], 'launched', '/usr/bin/open -g -a'],
  ['one without a project', [empty], [7], 'emptyInstance', '/usr/bin/open -g -a'],
  ['one with another project', [withProject('/plans/Barn.pln')], [7], 'launched', '/usr/bin/open -g -n -a'],
])('opens the project if %s is running', async (_case, before, pids, opened, command) => {
  const { mac, open, starts, messages } = desk();
  Object.assign(mac, { running: before, pids });
  mac.onStart = () => {
    if (opened === 'launched') mac.pids = [...pids, 8];
    const port = opened === 'launched' ? 3 : 1;
    later(9, () => {
      mac.running = [...before.filter((instance) => !instance.empty), withProject(PATH, port)];
    });
  };
  expect(await after(open())).toMatchObject({ ok: true, opened, seconds: 10 });
  expect(starts()).toEqual([`${command} ${APP} ${PATH}`]);
  expect(messages.slice(1, 3)).toEqual([
    'Archicad 27 is not installed: opening House.pln in Archicad 28…',
    'Waiting for Archicad to open House.pln… 2 s',
  ]);
});

test('waits for a dialog, reports it after 3 minutes, and doesn’t wait again for an immediate retry', async () => {
  const { mac, open, starts, messages, hints } = desk();
  mac.running = [{ ...withDialog, lastProject: { path: '/plans/Barn.pln', name: 'Barn' } }];
  const answer = await after(open());
  expect(answer).toMatchObject({
    ok: false,
    seconds: 180,
    result: {
      status: 'failed',
      message:
        'The Archicad with Barn open has had a dialog open (“Save As”) for 3 minutes, so Dolva could not reach it. Close or answer the dialog in Archicad, then retry.',
    },
  });
  expect(messages[2]).toBe('Archicad has a dialog open: waiting… 3 s');
  expect(hints[2]).toBe(
    'The Archicad with Barn open has a dialog open (“Save As”) and takes no requests until it is closed. Switch to Archicad and close or answer the dialog: loading goes on by itself. Until then Dolva cannot ask it whether House.pln is already open there.',
  );
  expect(await after(open())).toMatchObject({ ok: false, seconds: 1 });
  later(20, () => {
    mac.running = [withProject(PATH)];
  });
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await after(open())).toMatchObject({ ok: true, opened: 'held' });
  expect(starts()).toEqual([]);
});

test('restarts an Archicad once if it ends before it has opened the project', async () => {
  const { mac, open, starts, messages, hints } = desk();
  let pid = 10;
  mac.onStart = () => {
    mac.pids = [pid++];
    later(20, () => {
      mac.pids = [];
    });
  };
  expect(await after(open())).toMatchObject({
    result: {
      status: 'document_not_open',
      message: /^Archicad closed twice before it had opened House\.pln/,
    },
  });
  expect(starts()).toHaveLength(2);
  const again = messages.indexOf('Archicad closed before it had opened House.pln: opening it again…');
  expect(hints[again]).toMatch(/^Archicad closed before the project was open/);
  expect(messages[again + 1]).toBe('Waiting for Archicad to open House.pln… 2 s');
});

test('reports a missing add-on after half a minute, but waits while Archicad is busy', async () => {
  const { mac, open } = desk();
  const task = { reason: 'task', dialog: null } as const;
  mac.onStart = () => {
    mac.pids = [5];
    mac.running = [{ ...idle, tapir: false, busy: true, wait: task }];
    later(100, () => {
      mac.running = [{ ...idle, tapir: false }];
    });
  };
  const { seconds, ...answer } = await after(open());
  expect(answer).toMatchObject({ result: { status: 'app_missing', app: 'archicad', path: PATH } });
  expect(seconds).toBeGreaterThanOrEqual(130);
});

test('reports after 10 s that no Archicad is installed, unless one has started', async () => {
  const { mac, open } = desk();
  mac.isInstalled = false;
  const answer = await after(open());
  expect(answer).toMatchObject({
    seconds: 10,
    result: { status: 'app_missing', message: expect.stringMatching(/^Dolva found no Archicad/) },
  });
  await vi.advanceTimersByTimeAsync(15_000);
  mac.onStart = () => {
    later(8, () => {
      mac.pids = [5];
    });
    later(60, () => {
      mac.running = [withProject(PATH)];
    });
  };
  expect(await after(open())).toMatchObject({ ok: true, opened: 'launched' });
});

test('reports a dialog that blocks the start of Archicad', async () => {
  const { mac, open, messages } = desk();
  mac.onStart = () => {
    mac.pids = [5];
    mac.running = [withDialog];
  };
  expect(await after(open())).toMatchObject({
    seconds: 240,
    result: {
      status: 'document_not_open',
      message:
        'Archicad did not finish opening House.pln within 4 minutes: it is still waiting for an answer in a dialog (“Save As”). Switch to Archicad and answer it, then retry.',
    },
  });
  expect(messages).toContain('Archicad needs an answer before it opens House.pln… 60 s');
});

test('doesn’t start Archicad for a project that no installed version can read', async () => {
  const { mac, open, starts } = desk();
  mac.problem = 'Too new.';
  expect(await after(open())).toMatchObject({ result: { status: 'failed', message: 'Too new.' } });
  expect(starts()).toEqual([]);
});

test('an opening continues until its last caller cancels, and a later request waits for the same Archicad', async () => {
  const { mac, opener, open, starts, messages } = desk();
  mac.onStart = () => {
    mac.pids = [5];
  };
  const first = new AbortController();
  const second = new AbortController();
  const answers = [open(first.signal), open(second.signal), open()];
  await vi.advanceTimersByTimeAsync(10_000);
  first.abort();
  expect(await answers[0]).toMatchObject(CANCELLED);
  opener.cancelArchicadOpen('/plans/HOUSE.pln');
  expect(await answers[2]).toMatchObject(CANCELLED);
  const before = messages.length;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(messages.length).toBe(before + 5);
  second.abort();
  expect(await answers[1]).toMatchObject(CANCELLED);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(messages.length).toBe(before + 5);

  later(5, () => {
    mac.running = [withProject(PATH)];
  });
  expect(await after(open())).toMatchObject({ ok: true, opened: 'launched' });
  expect(messages.at(before + 6)).toBe('Waiting for Archicad to open House.pln…');
  expect(starts()).toHaveLength(1);
});

test('waits for a working agent up to a time limit', async () => {
  const { facts, opener } = desk();
  const busyUntil = (time: number) =>
    vi.spyOn(facts.agentWork, 'isBusy').mockImplementation(async () => Date.now() < time);
  const messages: string[] = [];
  const wait = () => opener.waitForArchicadRun(PATH, (message) => void messages.push(message));
  busyUntil(Date.now() + 5000);
  const ends = wait();
  await vi.advanceTimersByTimeAsync(6000);
  expect(await ends).toBe(true);
  expect(messages.at(-1)).toBe('Waiting for a Dolva chat to finish in Archicad… 3 s');
  busyUntil(Number.POSITIVE_INFINITY);
  const never = wait();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(await never).toBe(false);
});

test.each<[string, 'launched' | 'emptyInstance' | 'held', string, boolean, string | undefined]>([
  ['started for it quits', 'launched', PATH, false, 'QuitArchicad'],
  ['that was empty closes it', 'emptyInstance', PATH, false, 'CloseProject'],
  ['that already had it open keeps it', 'held', PATH, false, undefined],
  ['that now has another project open keeps that one', 'launched', '/plans/Barn.pln', false, undefined],
  ['in which someone has worked keeps it', 'launched', PATH, true, undefined],
])('after an opening, an Archicad %s', async (_case, opened, projectPath, modified, command) => {
  vi.useRealTimers();
  const asked: string[] = [];
  const port = await answerAsArchicad((name) => {
    asked.push(name);
    return name === 'API.GetProductInfo' ? answered({ version: 28 }) : done({ projectPath });
  });
  const journal: Pick<ArchicadJournal, 'freshen' | 'version'> = {
    freshen: async () => {},
    version: async () => ({ guid: null, saves: 0, modified }),
  };
  const facts = testFacts();
  const opener = createArchicadOpener(facts, {
    instances: createArchicadInstances(facts, [port]),
    // The opener uses no other members of a journal.
    journals: { runningJournal: () => journal as ArchicadJournal },
  });
  await opener.releaseOpenedArchicad(port, PATH, opened);
  expect(asked.filter((name) => /Quit|Close/.test(name))).toEqual(command ? [command] : []);
});

test('opens a project, reads it, selects an element and closes it again', async () => {
  vi.useRealTimers();
  const project = join(temporaryFolder(), 'House.pln');
  saveProjectFile(project, 28);
  const ports: number[] = [];
  let archicad: Promise<ArchicadSimulator> | undefined;
  const { runProcess } = recordPrograms((line) => {
    if (line.startsWith('/bin/ps')) return ended(archicad ? `4 ${APP}/Contents/MacOS/Archicad` : '');
    if (!line.startsWith('/usr/bin/open')) return undefined;
    archicad = startArchicadSimulator({ port: 0, project });
    void archicad.then(({ port }) => ports.push(port));
    return ended();
  });
  const facts = testFacts({ platform: 'darwin', runProcess });
  const instances = createArchicadInstances(facts, ports);
  const opener = createArchicadOpener(facts, { instances, journals: { runningJournal: () => null } });
  expect(await projectFileVersion(project)).toBe(28);
  expect(await opener.ensureArchicadDocument(project, () => {})).toMatchObject({
    ok: true,
    opened: 'launched',
    instance: { port: ports[0], projectName: 'House', addon: { ok: true } },
  });

  const { archicadReadCall, archicadUiCall } = createArchicadCalls(instances);
  const simulator = await archicad;
  const [guid = ''] = simulator?.house.elements.keys() ?? [];
  const select = { route: 'select', body: { guids: [guid] } } as const;
  expect(await archicadUiCall(project, select)).toMatchObject({ ok: true });
  expect(await archicadReadCall({ path: project, command: 'GetSelectedElements' })).toMatchObject({
    result: { elements: [{ elementId: { guid } }] },
  });

  await opener.releaseOpenedArchicad(ports[0] ?? 0, project, 'launched');
  await vi.waitUntil(async () => (await instances.archicadInstances()).length === 0);
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holderAmong } from '../../cad/OpenDocuments';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import { ended, recordPrograms } from '../../os/testing/recordPrograms';
import { type RevitBridge, type RevitInstance, revitInstanceFromStatus } from '../bridge';
import { openRevit } from '../simulated/openRevit';
import { testFacts } from '../testing/facts';
import { createRevitOpener, type RevitOpenResult } from './opener';

const PATH = '/plans/House.rvt';
const DEAL = 'Deal with it in Revit, then retry.';
const NO_BRIDGE =
  'The Dolva bridge is not loaded in this Revit. Enable the Revit plugin in Settings → Plugins, then restart Revit.';

const revitWith = (paths: readonly string[] = [], port = 1, more: object = {}) =>
  revitInstanceFromStatus(port, { bridge: {}, documents: paths.map((path) => ({ path })), ...more });
const dialog = { modal: { open: true, title: 'Units' } };

/** Simulates a Windows computer on which a test can change things while the opener waits. */
function desk() {
  const pc = {
    answering: [] as readonly RevitInstance[],
    /** Whether a Revit process exists, with or without a bridge. */
    runs: false,
    pluginOn: true,
    onAsked: (_port: number): void => {},
    onStart: (): string | null => null,
  };
  const asked: number[] = [];
  const starts: string[] = [];
  const { runProcess } = recordPrograms(() => ended(pc.runs ? 'Revit.exe  4711 Console' : ''));
  const bridge = {
    listRevitInstances: async () => pc.answering,
    revitPluginOn: () => pc.pluginOn,
    async revitPost(port: number) {
      asked.push(port);
      pc.onAsked(port);
      return {};
    },
  };
  const documents: Pick<RevitBridge['documents'], 'find'> = {
    async find(path) {
      const holder = holderAmong(pc.answering, path);
      return holder
        ? { status: 'open', holder }
        : { status: 'closed', isProgramRunning: pc.answering.length > 0 };
    },
  };
  const opener = createRevitOpener(
    testFacts({ platform: 'win32', runProcess }),
    { ...bridge, documents },
    async (_facts, path) => {
      starts.push(path);
      return pc.onStart();
    },
  );
  const messages: string[] = [];
  const open = (signal?: AbortSignal) =>
    opener.openRevitDocument(PATH, (text) => void messages.push(text), signal);
  return { pc, opener, open, messages, asked, starts };
}

const later = (seconds: number, act: () => void) => void setTimeout(act, seconds * 1000);

/** Advances the time until the result is there, and adds how many seconds that took. */
async function after(answer: Promise<RevitOpenResult>) {
  const began = Date.now();
  let seconds = -1;
  const end = () => {
    seconds = Math.round((Date.now() - began) / 1000);
  };
  answer.then(end, end);
  while (seconds < 0) await vi.advanceTimersByTimeAsync(500);
  return { ...(await answer), seconds };
}

const failure = (status: string, message: string) => ({
  ok: false,
  result: { status, app: 'revit', message, path: PATH },
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('an open document is found at once, or after its Revit has closed a dialog', async () => {
  const { pc, open, messages } = desk();
  pc.answering = [revitWith(['/plans/Barn.rvt']), revitWith(['/plans/house.rvt'], 2)];
  expect(await after(open())).toMatchObject({ ok: true, port: 2, seconds: 0 });
  pc.answering = [revitWith([PATH], 1, dialog)];
  later(10, () => {
    pc.answering = [revitWith([PATH])];
  });
  expect(await after(open())).toMatchObject({ ok: true, port: 1, seconds: 12 });
  expect(messages.slice(-2)).toEqual([
    'Revit is waiting in a dialog: Units; waiting… 6 s',
    'Revit is waiting in a dialog: Units; waiting… 9 s',
  ]);
});

test('a failure is repeated for a while, unless the document has been opened', async () => {
  const { pc, open, messages } = desk();
  pc.answering = [revitWith([], 1, dialog)];
  const busy = failure('busy', `Revit is waiting in a dialog: Units. ${DEAL}`);
  expect(await after(open())).toMatchObject({ ...busy, seconds: 180 });
  pc.answering = [revitWith()];
  expect(await after(open())).toMatchObject({ ...busy, seconds: 0 });
  expect(messages.at(-1)).toBe('Looking for Revit…');
  pc.answering = [revitWith([PATH])];
  expect(await after(open())).toMatchObject({ ok: true, seconds: 0 });
});

test('the document opens in an idle Revit, preferably one without open documents', async () => {
  const { pc, open, asked, messages } = desk();
  const others = [revitWith([], 1, dialog), revitWith(['/plans/Barn.rvt'], 2)];
  pc.answering = [...others, revitWith([], 3)];
  pc.onAsked = () => {
    pc.answering = [...others, revitWith([PATH], 3)];
  };
  expect(await after(open())).toMatchObject({ ok: true, port: 3 });
  expect(asked).toEqual([3]);
  expect(messages).toEqual(['Looking for Revit…', 'Opening House.rvt in Revit…']);
});

test.each<[string, () => void]>([
  ['Revit opened House.rvt but its bridge does not list it yet. Retry in a moment.', () => {}],
  [
    'Revit could not open House.rvt: It was saved by a newer Revit.',
    () => {
      throw new BridgeError('failed', 500, 'It was saved by a newer Revit.');
    },
  ],
])('%s', async (message, onAsked) => {
  const { pc, open } = desk();
  Object.assign(pc, { answering: [revitWith()], onAsked });
  expect(await after(open())).toMatchObject(failure('document_not_open', message));
});

test('a running Revit gets time to start its bridge', async () => {
  const { pc, open, messages, starts } = desk();
  pc.runs = true;
  expect(await after(open())).toMatchObject({ ...failure('app_missing', NO_BRIDGE), seconds: 45 });
  expect(messages[2]).toBe('Revit is running; waiting for its Dolva bridge… 3 s');
  await vi.advanceTimersByTimeAsync(15_000);
  // Revit first shows a dialog, and then opens the document.
  later(5, () => {
    pc.answering = [revitWith([], 1, dialog)];
  });
  later(20, () => {
    pc.answering = [revitWith([PATH])];
  });
  expect(await after(open())).toMatchObject({ ok: true, seconds: 21 });
  expect(starts).toEqual([]);
});

test('Revit is started if none is running, and asked again if it has not opened the document', async () => {
  const { pc, open, messages, asked, starts } = desk();
  pc.onStart = () => {
    pc.runs = true;
    later(30, () => {
      pc.answering = [revitWith()];
    });
    // Revit may stop responding while it opens a large document.
    later(95, () => {
      pc.answering = [];
    });
    return null;
  };
  pc.onAsked = () =>
    later(40, () => {
      pc.answering = [revitWith([PATH])];
    });
  expect(await after(open())).toMatchObject({ ok: true, port: 1, seconds: 135 });
  expect([starts, asked]).toEqual([[PATH], [1]]);
  expect(messages.slice(0, 3)).toEqual([
    'Looking for Revit…',
    'Starting Revit with House.rvt…',
    'Waiting for Revit to start… 3 s',
  ]);
  expect(messages.at(-1)).toBe('Waiting for Revit to open House.rvt… 132 s');
});

test.each<[string, string, number, (pc: ReturnType<typeof desk>['pc']) => void]>([
  [
    'failed',
    'Could not start Revit for House.rvt: No.',
    0,
    (pc) => Object.assign(pc, { onStart: () => 'No.' }),
  ],
  ['failed', 'Revit closed before it opened House.rvt.', 45, () => {}],
  [
    'app_missing',
    NO_BRIDGE,
    90,
    (pc) => {
      pc.onStart = () => {
        pc.runs = true;
        return null;
      };
    },
  ],
  [
    'document_not_open',
    'Revit did not finish opening House.rvt within 4 minutes. It may be waiting for an answer in a dialog: deal with it in Revit, then retry.',
    240,
    (pc) => {
      pc.onStart = () => {
        pc.answering = [revitWith([], 1, dialog)];
        return null;
      };
    },
  ],
  [
    'app_missing',
    'Revit models open through the Dolva bridge inside Revit. Enable the Revit plugin in Settings → Plugins (Windows only), then open the file again.',
    0,
    (pc) => Object.assign(pc, { pluginOn: false }),
  ],
])('a start ends with %s: %s', async (status, message, seconds, prepare) => {
  const { pc, open } = desk();
  prepare(pc);
  expect(await after(open())).toMatchObject({ ...failure(status, message), seconds });
});

test('the plan and the 3D model share an opening, and each can be cancelled separately', async () => {
  const { pc, opener, open, starts } = desk();
  const plan = new AbortController();
  const first = open(plan.signal);
  const second = open(new AbortController().signal);
  await vi.advanceTimersByTimeAsync(5000);
  opener.cancelRevitOpen(PATH);
  plan.abort();
  expect(await first).toEqual(failure('failed', 'Cancelled.'));
  pc.answering = [revitWith([PATH])];
  expect(await after(second)).toMatchObject({ ok: true });
  expect(starts).toHaveLength(1);
});

test('the simulated Revit reopens a document, and reports a missing file', async () => {
  vi.useRealTimers();
  const { revit, facts, bridge, path } = await openRevit();
  const opener = createRevitOpener(facts, bridge);
  revit.act('close');
  const open = (name: string) => opener.openRevitDocument(name, () => {});
  expect(await open(path)).toMatchObject({ ok: true, port: revit.port, document: { path } });
  const missing = `${path}.rvt`;
  expect(await open(missing)).toMatchObject({
    result: { message: `Revit could not open House.rvt.rvt: There is no file ${missing}` },
  });
});

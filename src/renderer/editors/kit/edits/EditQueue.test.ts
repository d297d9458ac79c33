import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UnfinishedWorkStore } from '../../../app/tabs/unfinishedWork';
import { fakeDolva } from '../../../dev/fakeDolva';
import { type ShownToasts, spyOnToasts } from '../../../dev/spyOnToasts';
import { EditQueue, type WaitingEdit } from './EditQueue';
import { type EditOutcome, refusedEdit } from './outcome';

const DONE: EditOutcome = { status: 'done', reply: {} };

let toasts: ShownToasts;
let kept: Map<string, unknown>;
let shown: readonly string[];
let sent: string[];
let answer: (id: string) => EditOutcome;
let isFree: boolean;
let queues: EditQueue<WaitingEdit>[];

/** Creates the queue, as opening a tab does. */
function open(hasKeys = true): EditQueue<WaitingEdit> {
  const queue = new EditQueue<WaitingEdit>({
    src: '/house.rvt',
    hasKeys,
    show: (edits) => {
      shown = edits.map(({ id }) => id);
    },
    // Edits with the same label change the same element.
    subjectsOf: ({ label }) => [label],
    canSend: () => isFree,
    send: async ({ id }) => {
      sent.push(id);
      return answer(id);
    },
  });
  queues.push(queue);
  return queue;
}

const edit = (id: string, createdAt = 1): WaitingEdit => ({ id, label: `Move ${id}`, createdAt });

function setFree(queue: EditQueue<WaitingEdit>, free: boolean): void {
  isFree = free;
  queue.offer();
}

beforeEach(() => {
  vi.useFakeTimers();
  [kept, shown, sent, queues, isFree, answer] = [new Map(), [], [], [], false, () => DONE];
  toasts = spyOnToasts();
  globalThis.dolva = fakeDolva({
    unsent: {
      take: async () => Object.fromEntries(kept),
      keep: (_place, key, value) => void (value === null ? kept.delete(key) : kept.set(key, value)),
    },
  }).api;
});
afterEach(() => {
  for (const queue of queues) queue.end();
  vi.useRealTimers();
});

test("waiting edits are offered once the agent has finished, and sent in order until one can't be applied", async () => {
  const queue = open();
  for (const id of ['a', 'b', 'c', 'b']) queue.hold(edit(id));
  setFree(queue, true);
  expect(toasts.texts.at(-1)).toBe('Dolva has finished. Apply 3 queued edits in house.rvt?');

  answer = (id) => (id === 'b' ? { status: 'waiting' } : DONE);
  toasts.press('Apply');
  await vi.waitFor(() => expect(toasts.texts.at(-1)).toBe('2 queued edits are still held.'));
  // The edit that could not be sent keeps its place in the queue.
  expect(shown).toEqual(['b', 'c']);
  answer = () => refusedEdit('Revit is waiting in a dialog', true);
  await queue.apply();
  expect(shown).toEqual(['b', 'c']);
  answer = () => refusedEdit('It is pinned');
  await queue.apply('c');
  expect(shown).toEqual(['b']);
  expect(sent).toEqual(['a', 'b', 'b', 'c']);
});

test('waiting edits survive closing the tab and reloading the page, in their order', async () => {
  const queue = open();
  queue.hold(edit('later', 2));
  queue.hold(edit('sooner', 1));
  queue.end();
  kept.set('odd', { id: 7 });
  isFree = true;
  open();
  await vi.waitFor(() => expect(shown).toEqual(['sooner', 'later']));
  expect(toasts.texts.at(-1)).toBe('Dolva has finished. Apply 2 queued edits in house.rvt?');
  expect([...UnfinishedWorkStore.getState().work.values()]).toMatchObject([
    { src: '/house.rvt', label: '2 edits wait for Dolva to finish' },
  ]);
  toasts.press('Discard');
  expect([...kept.keys()]).toEqual(['odd']);
  expect(UnfinishedWorkStore.getState().work.size).toBe(0);
});

test('an edit whose response got lost stays in the queue only if its key prevents applying it twice', async () => {
  answer = () => ({ status: 'unknown', message: '' });
  for (const hasKeys of [true, false]) {
    const queue = open(hasKeys);
    queue.hold(edit('a'));
    await queue.apply();
    expect(shown).toEqual(hasKeys ? ['a'] : []);
    queue.discard();
  }
});

test('a busy program is not treated as free before its live connection has reported it', async () => {
  isFree = true;
  const queue = open();
  queue.hold(edit('a'));
  queue.offer();
  expect(toasts.texts).toEqual(['Move a: held until Dolva finishes']);
  await vi.advanceTimersByTimeAsync(3000);
  expect(toasts.texts.at(-1)).toBe('Dolva has finished. Apply 1 queued edit in house.rvt?');
});

test('discarded edits can be brought back, except one that is being sent', async () => {
  const queue = open();
  for (const id of ['a', 'b', 'c']) queue.hold(edit(id));
  answer = () => {
    queue.discard();
    return DONE;
  };
  await queue.apply('a');
  expect(toasts.texts.at(-1)).toBe('Discarded 2 queued edits in house.rvt');
  expect([shown, kept.size]).toEqual([[], 0]);
  toasts.press('Undo');
  expect([shown, [...kept.keys()]]).toEqual([
    ['b', 'c'],
    ['b', 'c'],
  ]);
});

test('a newer edit of the same element is counted in the question, and sent after the older one', async () => {
  const queue = open();
  for (const id of ['a', 'b']) queue.hold(edit(id));
  setFree(queue, true);
  const newer = { ...edit('new', 2), label: 'Move b' };
  expect([queue.olderThan(newer)?.id, queue.olderThan(edit('c'))]).toEqual(['b', undefined]);
  queue.hold(newer);
  expect(toasts.texts.at(-1)).toBe('Dolva has finished. Apply 3 queued edits in house.rvt?');
  await queue.apply('new');
  expect([sent, shown]).toEqual([['b', 'new'], ['a']]);
});

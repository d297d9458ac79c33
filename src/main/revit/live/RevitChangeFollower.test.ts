import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DocumentPages } from '../../cad/live/DocumentPages';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import type { RevitBridge } from '../bridge';
import type { RevitModels } from '../models/models';
import type { RevitPlanPatch } from '../plan/patchPlan';
import type { RevitPlans } from '../plan/plans';
import { RevitChangeFollower } from './RevitChangeFollower';

const NO_REACH = { from: null, to: null };
const FILE = '/house.rvt';
const PATCH: RevitPlanPatch = {
  elements: [],
  removed: [],
  deleted: [],
  revision: 'r1',
  isKept: true,
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

function begin(port: () => number | null = () => 1) {
  const read: (readonly [at: number, changed: readonly number[], deleted: readonly number[]])[] = [];
  const start = Date.now();
  const plans = {
    patchRevitPlan: vi.fn(async (..._asked: Parameters<RevitPlans['patchRevitPlan']>) => PATCH),
    patchRevitViewPlans: vi.fn(async (): ReturnType<RevitPlans['patchRevitViewPlans']> => []),
  };
  const pages = { push: vi.fn() };
  const models = { noteRevit3DChanges: vi.fn() };
  const link = { port, onRevision: vi.fn(), onMissedChange: vi.fn(), onTried: vi.fn() };
  const noteModelChanged = vi.fn();
  const patch = plans.patchRevitPlan.getMockImplementation() ?? (async () => PATCH);
  plans.patchRevitPlan.mockImplementation((file, changed, deleted, reach) => {
    read.push([Date.now() - start, changed, deleted]);
    return patch(file, changed, deleted, reach);
  });
  // The cast is safe, because the follower uses only these members.
  const bridge = {};
  const parts = { plans, pages, models, bridge } as unknown as {
    readonly bridge: RevitBridge;
    readonly plans: RevitPlans;
    readonly pages: DocumentPages;
    readonly models: RevitModels;
  };
  const follower = new RevitChangeFollower(FILE, { noteModelChanged }, parts, link);
  return { follower, read, plans, pages, models, link, noteModelChanged };
}

test('continuous edits are read every three seconds, and once more at the end', async () => {
  const { follower, read } = begin();
  for (let time = 0; time <= 5000; time += 100) {
    follower.note({ changed: [time], deleted: [] }, null);
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(10_000);
  expect(read.map(([at, changed]) => [at, changed.length])).toEqual([
    [3000, 30],
    [5700, 21],
  ]);
});

test('pages get the patch first, and then its consequences', async () => {
  const { follower, plans, pages, models, link, noteModelChanged } = begin();
  const view = { viewId: 5, story: 0, elements: [], removed: [], revision: 'r2' };
  plans.patchRevitPlan.mockResolvedValueOnce({ ...PATCH, deleted: ['2'], revision: 'r2' });
  plans.patchRevitViewPlans.mockResolvedValueOnce([view]);
  follower.note({ changed: [1], deleted: [2] }, null);
  await vi.advanceTimersByTimeAsync(700);
  expect(models.noteRevit3DChanges.mock.calls).toEqual([[FILE, [1], [2]]]);
  expect(noteModelChanged).toHaveBeenCalledExactlyOnceWith(FILE, 'revit');
  expect(link.onRevision).toHaveBeenCalledWith('r2');
  const shown = { elements: [], removed: [], revision: 'r2' };
  expect(pages.push.mock.calls.map(([, , record]) => record)).toEqual([
    { ...shown, deleted: ['2'], reach: NO_REACH, pending3d: true },
    { ...shown, views: [view] },
  ]);
});

test('unreadable changes are tried again with newer ones, and finally left to the pages', async () => {
  const { follower, read, plans, models, link } = begin();
  follower.noteRevision('s.1.a');
  plans.patchRevitViewPlans.mockRejectedValue(new Error('busy'));
  follower.note({ changed: [1, 2], deleted: [] }, 's.2.a');
  await vi.advanceTimersByTimeAsync(1000);
  follower.note({ changed: [], deleted: [2] }, 's.3.a');
  expect(follower.patchedTo).toBe('s.1.a');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(read.map(([, ...ids]) => ids)).toEqual([
    [[1, 2], []],
    [[1], [2]],
    [[1], [2]],
    [[1], [2]],
  ]);
  expect(follower.patchedTo).toBe('s.3.a');
  expect(link.onTried.mock.calls.flat()).toEqual(['unread', 'unread', 'unread', null]);
  expect(models.noteRevit3DChanges).toHaveBeenCalledTimes(2);
});

test('no change is lost while Revit shows a dialog or has ended', async () => {
  let port: number | null = null;
  const { follower, read, plans, link } = begin(() => port);
  follower.note({ changed: [1], deleted: [] }, null);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(read).toEqual([]);
  port = 1;
  await vi.advanceTimersByTimeAsync(5000);
  expect(read).toMatchObject([[expect.any(Number), [1], []]]);
  plans.patchRevitPlan.mockRejectedValue(new BridgeError('busy', 503, 'Revit shows a dialog'));
  follower.note({ changed: [2], deleted: [] }, null);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(link.onTried).toHaveBeenLastCalledWith('waiting');
  plans.patchRevitPlan.mockResolvedValue(PATCH);
  await vi.advanceTimersByTimeAsync(5000);
  expect(plans.patchRevitPlan).toHaveBeenLastCalledWith(FILE, [2], [], NO_REACH);
  expect(link.onTried).toHaveBeenLastCalledWith(null);

  plans.patchRevitPlan.mockClear();
  follower.note({ changed: [3], deleted: [] }, null);
  follower.stop();
  await vi.advanceTimersByTimeAsync(5000);
  expect(plans.patchRevitPlan).not.toHaveBeenCalled();
});

test('a patch from before a restart of Revit does not count for the new session', async () => {
  const { follower, plans } = begin();
  follower.noteRevision('s1.1.a');
  let finish = (_patch: RevitPlanPatch) => {};
  plans.patchRevitPlan.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  follower.note({ changed: [1], deleted: [] }, 's1.2.a');
  await vi.advanceTimersByTimeAsync(700);
  follower.noteRevision('s2.0.a');
  finish(PATCH);
  await vi.advanceTimersByTimeAsync(0);
  expect(follower.patchedTo).toBe('s2.0.a');
});

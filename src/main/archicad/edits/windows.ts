import { numberOr, textOr } from '../../../shared/read';
import { ArchicadBridgeError, tapirCall, withArchicadLock } from '../bridge';
import { refusalMessage } from './replies';

const FLOOR_PLAN = 'FloorPlan';
const READ_MS = 15_000;
const CHANGE_MS = 30_000;
const RESTORE_MS = 2500;

/** By port: what comes back to the front when nobody edits a worksheet any more. */
const pendingWindowRestore = new Map<number, { readonly window: string; readonly timer: NodeJS.Timeout }>();

const windowInFront = async (port: number): Promise<string> =>
  textOr((await tapirCall(port, 'GetCurrentWindowType', {}, READ_MS)).currentWindowType, '');

async function changeWindow(port: number, parameters: Readonly<Record<string, unknown>>): Promise<void> {
  const reply = await tapirCall(port, 'ChangeWindow', parameters, CHANGE_MS);
  const refusal = refusalMessage(reply, 'Archicad could not open this worksheet');
  if (refusal !== null) throw new ArchicadBridgeError('command_failed', 'ChangeWindow', refusal);
}

function takePendingRestore(port: number): string | null {
  const pending = pendingWindowRestore.get(port);
  clearTimeout(pending?.timer);
  pendingWindowRestore.delete(port);
  return pending?.window ?? null;
}

/** Does now what would be done later. Call it, like the guards, under the port's lock. */
export async function restorePendingWindow(port: number): Promise<void> {
  const window = takePendingRestore(port);
  if (window !== null) await changeWindow(port, { windowType: window }).catch(() => {});
}

/** Has the floor plan in front for the task; where that can't be had, the task runs all the same. */
export async function onFloorPlanWindow<Result>(port: number, task: () => Promise<Result>): Promise<Result> {
  await restorePendingWindow(port);
  const before = await windowInFront(port).catch(() => '');
  if (before === '' || before === FLOOR_PLAN || !(await showFloorPlan(port))) return task();
  try {
    return await task();
  } finally {
    // A worksheet that the task had in front would bring the floor plan back over this window.
    takePendingRestore(port);
    await changeWindow(port, { windowType: before }).catch(() => {});
  }
}

async function showFloorPlan(port: number): Promise<boolean> {
  try {
    const { actStory } = await tapirCall(port, 'GetStories', {}, READ_MS);
    await changeWindow(port, { windowType: FLOOR_PLAN, storyIndex: numberOr(actStory, 0) });
    return true;
  } catch {
    return false;
  }
}

/** Nothing is changed unless the worksheet is in front. It stays there for a moment: more edits may follow. */
export async function inWorksheetWindow<Result>(
  port: number,
  databaseId: string,
  task: () => Promise<Result>,
): Promise<Result> {
  const before = takePendingRestore(port) ?? (await windowInFront(port));
  try {
    await changeWindow(port, { databaseId: { guid: databaseId } });
    if ((await windowInFront(port)) !== 'Worksheet') {
      const reason = 'Archicad did not bring up this worksheet, so nothing was changed.';
      throw new ArchicadBridgeError('command_failed', 'ChangeWindow', reason);
    }
    return await task();
  } finally {
    if (before === FLOOR_PLAN || before === '3DModel') restoreLater(port, before);
  }
}

function restoreLater(port: number, window: string): void {
  const restore = () => void withArchicadLock(port, () => restorePendingWindow(port));
  pendingWindowRestore.set(port, { window, timer: setTimeout(restore, RESTORE_MS).unref() });
}

import { numberOr, textOr } from '../../../shared/read';
import { ArchicadBridgeError, tapirCall, withArchicadLock } from '../bridge';
import { refusalMessage } from './replies';

const FLOOR_PLAN = 'FloorPlan';
const READ_MS = 15_000;
const CHANGE_MS = 30_000;
const RESTORE_MS = 2500;

/** Windows to activate again when no worksheet is being edited any more, keyed by port. */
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

/**
 * Activates the pending window now instead of later. The caller must hold the port's lock, as for the other
 * functions in this file.
 */
export async function restorePendingWindow(port: number): Promise<void> {
  const window = takePendingRestore(port);
  if (window !== null) await changeWindow(port, { windowType: window }).catch(() => {});
}

/** Activates the floor plan while the task runs. If that isn't possible, the task runs anyway. */
export async function onFloorPlanWindow<Result>(port: number, task: () => Promise<Result>): Promise<Result> {
  await restorePendingWindow(port);
  const before = await windowInFront(port).catch(() => '');
  if (before === '' || before === FLOOR_PLAN || !(await showFloorPlan(port))) return task();
  try {
    return await task();
  } finally {
    // Discards the scheduled return to the floor plan after a worksheet that the task may have used. It would
    // replace the window that is restored here.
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

/**
 * Activates a worksheet while the task runs. If that fails, the task doesn't run, so that nothing is changed.
 * The worksheet stays active for a moment, because more edits may follow.
 */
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

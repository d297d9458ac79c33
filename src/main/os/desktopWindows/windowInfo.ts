import { isRecord } from '../../../shared/isRecord';
import { fieldsOf } from '../../../shared/read';
import type { Rectangle } from '../../../shell/shell';

/** A top-level window of any program. */
export interface WindowInfo {
  /**
   * On macOS "<pid>:<index>", where the index counts the windows of the process. On Windows the window handle
   * in decimal.
   */
  readonly id: string;
  readonly app: string;
  readonly title: string;
  /** Whole numbers: points on macOS, pixels on Windows. */
  readonly bounds: Rectangle;
  readonly focused: boolean;
}

export interface FocusResult {
  readonly ok: boolean;
  readonly app?: string;
  readonly error?: string;
}

/** Lists and focuses windows on one operating system. */
export interface WindowSystem {
  list(pid: number | null): Promise<readonly WindowInfo[]>;
  focus(id: string): Promise<FocusResult>;
}

const MAC_ID = /^(\d+):(\d+)$/;

/** Returns null for anything but a window id of macOS. */
export function parseMacWindowId(id: string): { readonly pid: number; readonly index: number } | null {
  const [, pid, index] = MAC_ID.exec(id.trim()) ?? [];
  return pid && index ? { pid: Number(pid), index: Number(index) } : null;
}

export function windowIdPid(id: string): number | null {
  return parseMacWindowId(id)?.pid ?? null;
}

/**
 * Returns the windows in the output of a script. Entries without an id are skipped, because they can't be
 * used.
 */
export function normalizeWindows(value: unknown): readonly WindowInfo[] {
  if (!Array.isArray(value)) return [];
  return value
    .filter(isRecord)
    .map(({ id, app, title, bounds, focused }) => ({
      id: String(id ?? ''),
      app: String(app ?? ''),
      title: String(title ?? ''),
      bounds: boundsOf(fieldsOf(bounds)),
      focused: focused === true,
    }))
    .filter(({ id }) => id !== '');
}

function boundsOf({ x, y, width, height }: Readonly<Record<string, unknown>>): Rectangle {
  return { x: wholeOf(x), y: wholeOf(y), width: wholeOf(width), height: wholeOf(height) };
}

function wholeOf(value: unknown): number {
  const number = Math.round(Number(value));
  return Number.isFinite(number) ? number : 0;
}

import { ToolError } from '../../toolError';
import { parseMacWindowId, type WindowInfo, type WindowSystem, windowIdPid } from '../windowInfo';

/**
 * Gives each window an id that it keeps. macOS counts the windows of a program from the front, so its ids
 * belong to other windows as soon as one is brought forward. A window is recognized by its title and bounds.
 */
export function withLastingIds(system: WindowSystem): WindowSystem {
  /** All windows that were ever listed, keyed by their lasting id. */
  const listed = new Map<string, WindowInfo>();

  const identify = (windows: readonly WindowInfo[]): readonly WindowInfo[] => {
    const taken = new Set<string>();
    return windows.map((window) => {
      const known = [...listed.values()].find((other) => !taken.has(other.id) && isSame(window, other));
      const named = { ...window, id: known?.id ?? freeId(window.id, listed) };
      taken.add(named.id);
      listed.set(named.id, named);
      return named;
    });
  };

  return {
    list: async (pid) => identify(await system.list(pid)),

    async focus(id) {
      const pid = windowIdPid(id);
      // The system refuses such an id.
      if (pid === null) return system.focus(id);
      const windows = await system.list(pid);
      const index = identify(windows).findIndex((window) => window.id === id.trim());
      const current = windows[index];
      if (current) return system.focus(current.id);
      throw new ToolError(
        'exec_failed',
        `focus_window: no window with id "${id}" (call list_windows for current ids)`,
      );
    },
  };
}

function isSame(a: WindowInfo, b: WindowInfo): boolean {
  const lookOf = ({ id, title, bounds: { x, y, width, height } }: WindowInfo) =>
    JSON.stringify([windowIdPid(id), title, x, y, width, height]);
  return lookOf(a) === lookOf(b);
}

/** Returns the id itself, or the next one of the program that no window has had yet. */
function freeId(id: string, listed: ReadonlyMap<string, unknown>): string {
  const { pid, index } = parseMacWindowId(id) ?? { pid: 0, index: 0 };
  let free = index;
  while (listed.has(`${pid}:${free}`)) free += 1;
  return `${pid}:${free}`;
}

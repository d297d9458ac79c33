import type { Owner } from '../../../shared/lifecycle';
import type { DesktopShell } from '../../../shell/shell';
import type { Permissions } from '../permissions/permissions';
import type { RunProcess } from '../process';
import { ToolError } from '../toolError';
import { darwinWindows } from './darwin/darwinWindows';
import { withLastingIds } from './darwin/lastingIds';
import { win32Windows } from './win32/win32Windows';
import { createWindowHost } from './win32/windowHost';
import { captureWindowImage, type WindowCapture } from './windowCapture';
import { type FocusResult, type WindowInfo, type WindowSystem, windowIdPid } from './windowInfo';

/** Lists, focuses and captures the windows of all programs. All methods throw a `ToolError` if they fail. */
export interface DesktopWindows {
  /** Returns all windows, or only those of one process. */
  listWindows(pid?: number): Promise<readonly WindowInfo[]>;
  /** Throws if no window has this id. */
  windowById(id: string): Promise<WindowInfo>;
  focusWindow(id: string): Promise<FocusResult>;
  /** Captures a window by its id from `listWindows`. */
  captureWindow(id: string): Promise<Pick<WindowCapture, 'width' | 'height' | 'scale' | 'png_base64'>>;
  captureWindowImage(window: WindowInfo): Promise<WindowCapture>;
}

export interface DesktopWindowsOptions {
  readonly platform: NodeJS.Platform;
  readonly shell: Pick<DesktopShell, 'capture' | 'displays'>;
  readonly owner: Owner;
  readonly runProcess: RunProcess;
  readonly ensurePermissions: Permissions['ensurePermissions'];
}

export function createDesktopWindows({
  platform,
  shell,
  owner,
  runProcess,
  ensurePermissions,
}: DesktopWindowsOptions): DesktopWindows {
  const systems: Partial<Record<NodeJS.Platform, WindowSystem>> = {
    darwin: withLastingIds(darwinWindows(runProcess, () => ensurePermissions({ accessibility: true }))),
    win32: win32Windows(runProcess, createWindowHost(platform, owner)),
  };

  const systemFor = (tool: string): WindowSystem => {
    const system = systems[platform];
    if (system) return system;
    throw new ToolError('exec_failed', `not_supported: ${tool} is not available on ${platform}`);
  };

  const listWindows = async (pid?: number) => {
    const system = systemFor('list_windows');
    // Checked, because the id is inserted into a script.
    if (pid !== undefined && !(Number.isSafeInteger(pid) && pid > 0)) {
      throw new ToolError('exec_failed', `list_windows: invalid process id "${pid}"`);
    }
    return system.list(pid ?? null);
  };

  const windowById = async (id: string) => {
    const windows = await listWindows(windowIdPid(id) ?? undefined);
    const window = windows.find((candidate) => candidate.id === id.trim());
    if (window) return window;
    throw new ToolError(
      'exec_failed',
      `screenshot_window: no window with id "${id}" (call list_windows for current ids)`,
    );
  };

  const captureImage = (window: WindowInfo) => captureWindowImage({ platform, shell }, window);

  return {
    listWindows,
    windowById,
    focusWindow: async (id) => systemFor('focus_window').focus(id),
    async captureWindow(id) {
      await ensurePermissions({ screen: true });
      const { width, height, scale, png_base64 } = await captureImage(await windowById(id));
      return { width, height, scale, png_base64 };
    },
    captureWindowImage: captureImage,
  };
}

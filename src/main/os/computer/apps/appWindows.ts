import type { Picture, ShellWindows } from '../../../../shell/shell';
import type { HelperElement, HelperWindow, PressResult } from '../../accessibility/helperRecords';
import type { WindowHelper } from '../../accessibility/windowHelper';
import { encodePng, largestWindow, scaleCapture } from '../../captures/images';
import type { Permissions } from '../../permissions/permissions';
import { ToolError, toToolError } from '../../toolError';
import type { AppLease, AppLeases } from './AppLeases';
import { type FrameSize, sizeOf } from './frame';
import { isOwnWindow, isSelfApp, OWN_APP } from './ownWindows';

export interface AppCapture {
  readonly windowId: number;
  readonly frame: FrameSize;
  readonly scale: number;
  /** Image in full resolution. */
  readonly image: Picture;
  /** Image at `scale`, as PNG in Base64. */
  readonly png: string;
  readonly elements: readonly HelperElement[];
  /** Reason why the elements are missing. */
  readonly treeError?: string;
}

export type AppPress = Omit<Parameters<WindowHelper['pressWindowControl']>[0], 'windowId'>;

/** Captures and controls the windows of other programs, without bringing them to the front. */
export interface AppWindows {
  resolveAppTarget(query: string): Promise<AppLease>;
  /** Captures the window and its controls. */
  captureAppWindow(lease: AppLease, scale: number): Promise<AppCapture>;
  /** Captures only the image of the window, in full resolution. */
  captureAppImage(lease: AppLease): Promise<Picture>;
  pressAppControl(lease: AppLease, press: AppPress): Promise<PressResult>;
}

export interface AppWindowsNeeds {
  readonly platform: NodeJS.Platform;
  readonly windows: ShellWindows;
  readonly helper: WindowHelper;
  readonly leases: AppLeases;
  readonly ensurePermissions: Permissions['ensurePermissions'];
  /** Whether one of our windows is waiting for the user to approve something. */
  readonly anyGateOpen: () => boolean;
}

const WHERE_IT_MAY_BE: Partial<Record<NodeJS.Platform, string>> = {
  win32: 'It may be minimized or closed; restore it with focus_window or open it with open_in_app.',
  darwin: 'It may be minimized or on another Space.',
};

export function createAppWindows({
  platform,
  windows: ownWindows,
  helper,
  leases,
  ensurePermissions,
  anyGateOpen,
}: AppWindowsNeeds): AppWindows {
  const isOwn = (window: HelperWindow) => isOwnWindow(window, ownWindows);
  const ownPid = () => ownWindows.processId ?? undefined;
  const listOwnWindows = async () => (await helper.helperWindows({})).filter(isOwn);

  const resolveAppWindow = async (lease: AppLease): Promise<HelperWindow> => {
    const { bundleId, name } = lease;
    const app = bundleId ? { bundle: bundleId } : { owner: name };
    const windows = isSelfApp(bundleId, name)
      ? await listOwnWindows()
      : (await helper.helperWindows({ ...app, skipPid: ownPid() })).filter((window) => !isOwn(window));
    // The agent continues in the window that it has already seen.
    const seen = windows.find(({ id }) => id === lease.windowId);
    if (seen) return seen;
    const largest = largestWindow(windows);
    if (largest) return takeWindow(lease, largest);
    throw new ToolError('exec_failed', `No on-screen window for ${name}. ${WHERE_IT_MAY_BE[platform]}`);
  };

  /** Requests permission if the program runs as administrator on Windows, where we could not control it. */
  const ensureReach = (lease: AppLease, window: HelperWindow) =>
    ensurePermissions({ elevation: { pid: window.pid || lease.pid, app: lease.name } });

  const captureWindowOf = async (lease: AppLease) => {
    const window = await resolveAppWindow(lease);
    await ensureReach(lease, window);
    const { image } = await helper.helperCaptureWindow(window.id);
    takeWindow(lease, window);
    return { window, image };
  };

  return {
    async resolveAppTarget(query) {
      // The system may list our windows under another name.
      const found = isSelfApp(query)
        ? { ...OWN_APP, pid: ownWindows.processId ?? 0, windows: await listOwnWindows() }
        : await helper.resolveApp(query, ownPid());
      const { bundleId, name, pid, windows } = found;
      if (!bundleId && pid <= 0) {
        throw new ToolError('exec_failed', `could not resolve an application named ${query}`);
      }
      const isSelf = isSelfApp(bundleId, name);
      const largest = largestWindow(windows.filter((window) => isOwn(window) === isSelf));
      const lease = leases.keep({ query, bundleId, name, pid });
      if (largest) takeWindow(lease, largest);
      return lease;
    },

    captureAppImage: async (lease) => (await captureWindowOf(lease)).image,

    async captureAppWindow(lease, scale) {
      const { window, image } = await captureWindowOf(lease);
      const tree = await helper
        .controlTree(window.id)
        .catch((error: unknown) => ({ frame: null, elements: [], error: toToolError(error).message }));
      // Coordinates refer to the frame of the control tree if it is available.
      const isMeasured = tree.frame && tree.frame.width > 0 && tree.frame.height > 0;
      const frame = sizeOf(isMeasured ? tree.frame : window);
      Object.assign(lease, { frame, scale });
      return {
        windowId: window.id,
        frame,
        scale,
        image,
        png: await encodePng(await scaleCapture(image, frame.width, frame.height, scale)),
        elements: tree.elements,
        ...('error' in tree && { treeError: tree.error }),
      };
    },

    async pressAppControl(lease, press) {
      const window = await resolveAppWindow(lease);
      await ensureReach(lease, window);
      if (isOwn(window) && anyGateOpen()) {
        throw new ToolError(
          'permission_denied',
          'Refusing to press controls in Dolva while it waits for a decision of the user',
        );
      }
      return helper.pressWindowControl({ ...press, windowId: window.id });
    },
  };
}

function takeWindow(lease: AppLease, window: HelperWindow): HelperWindow {
  lease.windowId = window.id;
  lease.frame = sizeOf(window);
  return window;
}

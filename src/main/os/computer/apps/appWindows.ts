import type { Picture, ShellWindows } from '../../../../shell/shell';
import type { HelperElement, HelperWindow, PressResult } from '../../accessibility/helperRecords';
import type { WindowHelper } from '../../accessibility/windowHelper';
import { encodePng, largestWindow, scaleCapture } from '../../captures/images';
import type { Permissions } from '../../permissions/permissions';
import { ToolError, toToolError } from '../../toolError';
import type { AppLease, AppLeases, SeenWindow } from './AppLeases';
import { expectedLabel } from './expectedLabel';
import { type FrameSize, sizeOf } from './frame';
import type { OwnPresses } from './ownPresses';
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

/** Returns what the agent knows of a window from a screenshot. */
export function seenIn({ windowId, elements, treeError }: AppCapture): SeenWindow {
  return { windowId, elements: treeError === undefined ? elements : null };
}

export type AppPress = Omit<Parameters<WindowHelper['pressWindowControl']>[0], 'windowId' | 'signal'>;

/** Captures and controls the windows of other programs, without bringing them to the front. */
export interface AppWindows {
  resolveAppTarget(query: string): Promise<AppLease>;
  /** Captures the window and its controls. */
  captureAppWindow(lease: AppLease, scale: number): Promise<AppCapture>;
  /** Captures only the image of the window, in full resolution. */
  captureAppImage(lease: AppLease): Promise<Picture>;
  /**
   * Presses a control in the window that the agent has seen. Throws if the control may be another one by now.
   * The signal ends the press if it is still possible.
   */
  pressAppControl(lease: AppLease, press: AppPress, signal: AbortSignal): Promise<PressResult>;
}

export interface AppWindowsNeeds {
  readonly platform: NodeJS.Platform;
  readonly windows: ShellWindows;
  readonly helper: WindowHelper;
  readonly leases: AppLeases;
  readonly ensurePermissions: Permissions['ensurePermissions'];
  /** Whether one of our windows is waiting for the user to approve something. */
  readonly anyGateOpen: () => boolean;
  readonly ownPresses: OwnPresses;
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
  ownPresses,
}: AppWindowsNeeds): AppWindows {
  const isOwn = (window: HelperWindow) => isOwnWindow(window, ownWindows);
  const ownPid = () => ownWindows.processId ?? undefined;
  const listOwnWindows = async () => (await helper.helperWindows({})).filter(isOwn);

  const windowsOf = async ({ bundleId, name }: AppLease): Promise<readonly HelperWindow[]> => {
    if (isSelfApp(bundleId, name)) return listOwnWindows();
    const app = bundleId ? { bundle: bundleId } : { owner: name };
    return (await helper.helperWindows({ ...app, skipPid: ownPid() })).filter((window) => !isOwn(window));
  };

  /** Returns the window of the last capture, or the largest one if that window has been closed. */
  const windowToCapture = async (lease: AppLease): Promise<HelperWindow> => {
    const windows = await windowsOf(lease);
    const window = windows.find(({ id }) => id === lease.windowId) ?? largestWindow(windows);
    if (window) return window;
    throw new ToolError('exec_failed', `No on-screen window for ${lease.name}. ${WHERE_IT_MAY_BE[platform]}`);
  };

  /** Never returns another window than the agent has seen, because its controls are unknown to the agent. */
  const windowToPress = async (lease: AppLease) => {
    const { name, seen } = lease;
    const refusal = (reason: string) =>
      new ToolError(
        'exec_failed',
        `${reason} This click was not carried out. Take a screenshot with app_screenshot first.`,
      );
    if (!seen) throw refusal(`You haven’t seen the window of ${name} yet.`);
    const window = (await windowsOf(lease)).find(({ id }) => id === seen.windowId);
    if (!window) throw refusal(`The window of ${name} in your last screenshot is closed or hidden.`);
    return { window, elements: seen.elements };
  };

  /** Requests permission if the program runs as administrator on Windows, where we could not control it. */
  const ensureReach = (lease: AppLease, window: HelperWindow) =>
    ensurePermissions({ elevation: { pid: window.pid || lease.pid, app: lease.name } });

  const captureWindowOf = async (lease: AppLease) => {
    const window = await windowToCapture(lease);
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

    async pressAppControl(lease, press, signal) {
      const { window, elements } = await windowToPress(lease);
      const windowId = window.id;
      await ensureReach(lease, window);
      const readElements = async () => (await helper.controlTree(windowId)).elements;
      const expected = press.expected?.trim() || (await expectedLabel(elements, press, readElements));
      const pressControl = async () => {
        if (isOwn(window) && anyGateOpen()) {
          throw new ToolError(
            'permission_denied',
            'Refusing to press controls in Dolva while it waits for a decision of the user',
          );
        }
        signal.throwIfAborted();
        return helper.pressWindowControl({ ...press, expected, windowId, signal });
      };
      return isOwn(window) ? ownPresses.withoutAnswers(pressControl) : pressControl();
    },
  };
}

function takeWindow(lease: AppLease, window: HelperWindow): HelperWindow {
  lease.windowId = window.id;
  lease.frame = sizeOf(window);
  return window;
}

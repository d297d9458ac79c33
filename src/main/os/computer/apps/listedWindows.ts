import type { HelperWindow } from '../../accessibility/helperRecords';
import type { WindowHelper } from '../../accessibility/windowHelper';
import { encodePng, scaleCapture } from '../../captures/images';
import type { WindowInfo } from '../../desktopWindows/windowInfo';
import type { Permissions } from '../../permissions/permissions';
import { ToolError } from '../../toolError';
import { type FrameSize, sizeOf } from './frame';

export interface ListedCapture {
  readonly windowId: number;
  readonly frame: FrameSize;
  /** PNG image in Base64. */
  readonly png: string;
}

/** Captures windows from the list of desktop windows, with the native helper. */
export interface ListedWindows {
  /**
   * Captures a window from the list. On macOS, the list has ids of its own, so the window is found by its title
   * and bounds. Throws if it isn’t on the screen.
   */
  captureWindowFor(
    window: WindowInfo,
  ): Promise<ListedCapture & { readonly pixelWidth: number; readonly pixelHeight: number }>;
  captureWindowById(windowId: number): Promise<ListedCapture>;
}

const EDGES = ['x', 'y', 'width', 'height'] as const;
/** Maximum difference between the bounds that the two lists report for a window, in points. */
const TOLERANCE = 80;

export function createListedWindows({
  helper,
  ensurePermissions,
}: {
  readonly helper: WindowHelper;
  readonly ensurePermissions: Permissions['ensurePermissions'];
}): ListedWindows {
  return {
    async captureWindowFor(wanted) {
      helper.requireWindowHelper();
      await ensurePermissions({ screen: true });
      const window = matchingWindow(await helper.helperWindows({ owner: wanted.app }), wanted);
      if (!window) {
        throw new ToolError(
          'exec_failed',
          `screenshot_window: “${wanted.title || wanted.app}” isn’t on the screen. It may be minimized or on another Space.`,
        );
      }
      const { image, ...pixels } = await helper.helperCaptureWindow(window.id);
      const frame = sizeOf(window);
      const png = await encodePng(await scaleCapture(image, frame.width, frame.height, 1));
      return { windowId: window.id, frame, png, ...pixels };
    },

    async captureWindowById(windowId) {
      helper.requireWindowHelper();
      await ensurePermissions({ screen: true });
      const { image } = await helper.helperCaptureWindow(windowId);
      return { windowId, frame: sizeOf(image), png: await encodePng(image) };
    },
  };
}

/** Returns null if the window isn’t on the screen. No image is better than one of another window. */
function matchingWindow(
  windows: readonly HelperWindow[],
  { title, bounds }: WindowInfo,
): HelperWindow | null {
  const distance = (window: HelperWindow) =>
    Math.max(...EDGES.map((edge) => Math.abs(window[edge] - bounds[edge])));
  const near = windows
    .filter((window) => distance(window) < TOLERANCE)
    .sort((a, b) => distance(a) - distance(b));
  return (
    near.find((window) => window.title === title) ??
    near.find((window) => isLonger(title, window.title)) ??
    null
  );
}

/** Whether a title is the other one with the name of the program, such as “Plan” and “Plan - Browser”. */
function isLonger(title: string, shorter: string): boolean {
  return title.startsWith(shorter) && /^ [-–—] /.test(title.slice(shorter.length));
}

import type { HelperWindow } from '../../accessibility/helperRecords';
import type { WindowHelper } from '../../accessibility/windowHelper';
import { encodePng, largestWindow, scaleCapture } from '../../captures/images';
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
   * Captures a window from the list. On macOS, the list has ids of its own, so the best match by title and
   * size is captured.
   */
  captureWindowFor(
    window: WindowInfo,
  ): Promise<ListedCapture & { readonly pixelWidth: number; readonly pixelHeight: number }>;
  captureWindowById(windowId: number): Promise<ListedCapture>;
}

const SIZE_TOLERANCE = 80;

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
          `No CGWindowID for ${wanted.app}. osascript window ids are not screencapture ids.`,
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

function matchingWindow(
  windows: readonly HelperWindow[],
  { title, bounds }: WindowInfo,
): HelperWindow | null {
  const rules: readonly ((name: string) => boolean)[] = [
    (name) => name === title,
    // Empty titles are ignored, because every text contains an empty one.
    (name) => name !== '' && title !== '' && (name.includes(title) || title.includes(name)),
    () => true,
  ];
  const candidates = rules.map((rule) => windows.filter((window) => rule(window.title)));
  const likely = candidates.find(({ length }) => length > 0) ?? [];
  const isClose = (a: number, b: number) => Math.abs(a - b) < SIZE_TOLERANCE;
  const sameSize = likely.find(
    ({ width, height }) => isClose(width, bounds.width) && isClose(height, bounds.height),
  );
  return sameSize ?? largestWindow(likely);
}

import type { DesktopShell } from '../../../shell/shell';
import { encodePng } from '../captures/images';
import { ToolError } from '../toolError';
import { matchCaptureSource } from './matchCaptureSource';
import type { WindowInfo } from './windowInfo';

export interface WindowCapture {
  readonly png_base64: string;
  readonly width: number;
  readonly height: number;
  /** Number of screen pixels for each pixel of the image. */
  readonly scale: number;
  /** Position of the window, in points. */
  readonly originX: number;
  readonly originY: number;
  /** Number of pixels per point on the display. */
  readonly dpr: number;
  readonly app: string;
  readonly title: string;
}

export interface CaptureTools {
  readonly platform: NodeJS.Platform;
  readonly shell: Pick<DesktopShell, 'capture' | 'displays'>;
}

export async function captureWindowImage(
  { platform, shell }: CaptureTools,
  window: WindowInfo,
): Promise<WindowCapture> {
  const { app, title } = window;
  const refusal = (reason: string) => new ToolError('exec_failed', `screenshot_window: ${reason}`);
  const { origin, dpr, width, height } = captureGeometry(platform, shell.displays, window);
  if (width <= 0 || height <= 0) throw refusal(`"${title || app}" has no visible bounds`);

  const source = matchCaptureSource(await shell.capture.windows({ width, height }), window);
  if (!source) {
    throw refusal(`no capturable window matches "${title || app}" (is it minimized or on another Space?)`);
  }
  const { thumbnail } = source;
  if (thumbnail.width === 0 || thumbnail.height === 0) throw refusal('capture returned an empty image');
  return {
    png_base64: await encodePng(thumbnail),
    width: thumbnail.width,
    height: thumbnail.height,
    scale: width / thumbnail.width,
    originX: origin.x,
    originY: origin.y,
    dpr,
    app,
    title,
  };
}

/** Returns the position of the window in points and its size in pixels. */
function captureGeometry(
  platform: NodeJS.Platform,
  displays: DesktopShell['displays'],
  { bounds }: WindowInfo,
) {
  if (platform === 'win32') {
    const origin = displays.pointsOf(bounds);
    const corner = { x: Math.round(origin.x), y: Math.round(origin.y), width: 1, height: 1 };
    return { origin, dpr: displays.matching(corner).scale, width: bounds.width, height: bounds.height };
  }
  const dpr = displays.matching(bounds.width > 0 ? bounds : displays.primary.bounds).scale;
  return {
    origin: bounds,
    dpr,
    width: Math.round(bounds.width * dpr),
    height: Math.round(bounds.height * dpr),
  };
}

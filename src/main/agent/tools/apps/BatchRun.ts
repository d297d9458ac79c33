import type { Picture } from '../../../../shell/shell';
import { cropZoomCapture, encodePng } from '../../../os/captures/images';
import type { AppLease, SeenWindow } from '../../../os/computer/apps/AppLeases';
import { type AppPress, seenIn } from '../../../os/computer/apps/appWindows';
import type { ToolServices } from '../tool';
import { type AppWords, captureOutput } from './appTexts';
import type { BatchAction, Region } from './batchActions';

/** Runs the actions of one batch, which share the captured image of the window. */
export class BatchRun {
  readonly images: string[] = [];
  lastScreenshot: SeenWindow | null = null;
  /** The window in full resolution. Reset after each click. */
  #seen: Picture | null = null;

  constructor(
    private readonly lease: AppLease,
    private readonly services: ToolServices,
    private readonly words: AppWords,
  ) {}

  /** Runs an action and returns its output for the agent. */
  take(action: BatchAction, signal: AbortSignal): Promise<object> {
    switch (action.type) {
      case 'click':
        return this.#click(action.press, signal);
      case 'screenshot':
        return this.#screenshot(action.scale);
      case 'zoom':
        return this.#zoom(action.region);
    }
  }

  async #click(press: AppPress, signal: AbortSignal): Promise<object> {
    this.#seen = null;
    const { windowId, ...pressed } = await this.services.desktop.apps.pressAppControl(
      this.lease,
      press,
      signal,
    );
    return { ...pressed, window_id: windowId };
  }

  async #screenshot(scale = this.lease.scale): Promise<object> {
    const capture = await this.services.desktop.apps.captureAppWindow(this.lease, scale);
    this.#seen = capture.image;
    this.lastScreenshot = seenIn(capture);
    return { image: this.#add(capture.png), ...captureOutput(capture, this.words) };
  }

  async #zoom(region: Region): Promise<object> {
    this.#seen ??= await this.services.desktop.apps.captureAppImage(this.lease);
    const { windowId, frame } = this.lease;
    const part = await cropZoomCapture(this.#seen, frame?.width ?? 0, frame?.height ?? 0, ...region);
    return {
      image: this.#add(await encodePng(part)),
      region,
      window_id: windowId,
      frame,
      note: `Crop of the full-resolution window frame, in the same ${this.words.unit} space as clicks.`,
    };
  }

  #add(png: string): number {
    return this.images.push(png) - 1;
  }
}

import type { Protocol } from 'devtools-protocol';
import type { Surface } from '../../shared/webViewWire';
import type { PageSessions } from './PageSessions';

/** Time in ms. Frames that follow each other faster than this count as movement. */
const PAUSE_MS = 250;
/**
 * Bytes per pixel that a PNG of text and drawings needs at most. Larger frames contain photos, which are slow
 * to encode as PNG.
 */
const PLAIN_BYTES_PER_PIXEL = 0.6;

/** Parameters that browsers know, but the types of the protocol don't contain yet. */
const NEW_PARAMETERS = {
  maxFramesInFlight: 2,
  // Without this, the last one of several changes might not be shown.
  sendLastFrame: true,
};

/**
 * Sends screenshots of the web page when it changes, and only as fast as they are drawn. They are lossless,
 * so that text is sharp. Moving photos are compressed until they stop moving.
 */
export class Screencast {
  #format: 'png' | 'jpeg' = 'png';
  #pixels = { maxWidth: 0, maxHeight: 0 };
  #isOn = false;
  #lastAt = 0;
  #restTimer: NodeJS.Timeout | undefined;
  readonly #undrawn: number[] = [];

  constructor(
    private readonly sessions: PageSessions,
    private readonly send: (picture: Buffer) => void,
  ) {}

  fit({ width, height, scale }: Surface): void {
    this.#pixels = { maxWidth: Math.round(width * scale), maxHeight: Math.round(height * scale) };
    this.#begin('png');
  }

  show(isShown: boolean): void {
    if (isShown === this.#isOn) return;
    this.#isOn = isShown;
    this.#begin('png');
  }

  take({ data, sessionId }: Pick<Protocol.Page.ScreencastFrameEvent, 'data' | 'sessionId'>): void {
    const picture = Buffer.from(data, 'base64');
    this.#undrawn.push(sessionId);
    this.send(picture);

    const now = performance.now();
    const isMoving = now - this.#lastAt < PAUSE_MS;
    this.#lastAt = now;
    const { maxWidth, maxHeight } = this.#pixels;
    if (this.#format === 'jpeg') this.#sharpenAtRest();
    else if (isMoving && picture.length > maxWidth * maxHeight * PLAIN_BYTES_PER_PIXEL) this.#begin('jpeg');
  }

  drawn(): void {
    const sessionId = this.#undrawn.shift();
    if (sessionId !== undefined) this.sessions.tell('Page.screencastFrameAck', { sessionId });
  }

  #sharpenAtRest(): void {
    clearTimeout(this.#restTimer);
    this.#restTimer = setTimeout(() => this.#begin('png'), PAUSE_MS);
  }

  #begin(format: 'png' | 'jpeg'): void {
    clearTimeout(this.#restTimer);
    this.#format = format;
    this.sessions.tell('Page.stopScreencast');
    if (!this.#isOn || this.#pixels.maxWidth === 0) return;
    const params = { format, quality: 80, ...this.#pixels, ...NEW_PARAMETERS };
    this.sessions.send('Page.startScreencast', params).catch(() => {
      // The browser refuses this while it moves the page to another process. The page would stay white.
      clearTimeout(this.#restTimer);
      this.#restTimer = setTimeout(() => this.#begin(this.#format), PAUSE_MS);
    });
  }
}

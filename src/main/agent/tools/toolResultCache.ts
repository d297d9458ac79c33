import { isRecord } from '../../../shared/isRecord';
import type { ToolExecRequest, ToolExecResult } from '../../../shared/records/tools';
import { callIdentity } from './callIdentity';
import { calledFunction } from './functionTools';

const LIFETIME_MS = 600_000;
const IMAGE_LIMIT = 64 * 1024 * 1024;

interface Entry {
  readonly result: Promise<ToolExecResult>;
  /** Size of the images in a finished result. */
  bytes: number;
  /** Removes the result after its lifetime. Set when the call has finished. */
  timer: NodeJS.Timeout | undefined;
}

/**
 * Returns the known result if a call is sent again, after a reconnect or by a second page, so that it doesn't
 * run twice.
 */
export class ToolResultCache {
  /** Results in the order of their last use, least recent first. */
  readonly #entries = new Map<string, Entry>();
  #bytes = 0;

  resultOf(request: ToolExecRequest, run: () => Promise<ToolExecResult>): Promise<ToolExecResult> {
    const id = callIdentity(request);
    const known = this.#entries.get(id);
    if (known) {
      this.#entries.delete(id);
      this.#entries.set(id, known);
      return known.result;
    }
    const entry: Entry = { result: run(), bytes: 0, timer: undefined };
    this.#entries.set(id, entry);
    void entry.result.then((result) => this.#finish(id, entry, imageBearingCall(request) ? result : null));
    return entry.result;
  }

  clear(): void {
    for (const [id, entry] of this.#entries) this.#remove(id, entry);
  }

  #finish(id: string, entry: Entry, images: ToolExecResult | null): void {
    if (this.#entries.get(id) !== entry) return;
    entry.timer = setTimeout(() => this.#remove(id, entry), LIFETIME_MS).unref();
    entry.bytes = images?.ok ? imageLength(images.result) : 0;
    this.#bytes += entry.bytes;
    for (const [oldest, old] of this.#entries) {
      if (this.#bytes <= IMAGE_LIMIT) return;
      if (old.bytes > 0) this.#remove(oldest, old);
    }
  }

  #remove(id: string, entry: Entry): void {
    clearTimeout(entry.timer);
    this.#entries.delete(id);
    this.#bytes -= entry.bytes;
  }
}

function imageBearingCall(request: ToolExecRequest): boolean {
  const { kind, payload } = request;
  if (kind !== 'computer_action') return calledFunction(request)?.pictures === true;
  // The service may send any value, and an error here would not be caught.
  return isRecord(payload) && isRecord(payload.action) && payload.action.type === 'screenshot';
}

function imageLength(result: unknown): number {
  if (!isRecord(result)) return 0;
  const screenshot = isRecord(result.screenshot) ? result.screenshot.image_base64_png : undefined;
  const texts = [screenshot, ...(Array.isArray(result.images) ? result.images : [])];
  return texts.reduce<number>((sum, text) => sum + (typeof text === 'string' ? text.length : 0), 0);
}

import type { ChromiumProcess, OpenedTarget, Params } from '../chromium/ChromiumProcess';
import { ignored } from './ignored';

/**
 * Opens pages for the app, and none for anyone else. The engine holds every new page back until it is told to
 * go on, so a window that a web page asked for has loaded nothing when it is closed.
 */
export class PageOpener {
  /** The sessions of pages that have just come, by target. */
  readonly #arrived = new Map<string, string>();
  #opening: Promise<unknown> = Promise.resolve();

  constructor(private readonly browser: ChromiumProcess) {
    browser.onEvent.on((method, params) => {
      // Those that go on already were attached on purpose.
      if (method !== 'Target.attachedToTarget' || !params.waitingForDebugger) return;
      const { targetId } = params.targetInfo as { targetId: string };
      void this.#receive(targetId, params.sessionId as string);
    });
  }

  async start(): Promise<void> {
    await this.browser.call('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }, { exclude: true }],
    });
  }

  /** The page goes on once it is told `Runtime.runIfWaitingForDebugger`. */
  async open(params: Params): Promise<OpenedTarget> {
    const opening = this.browser.call<{ targetId: string }>('Target.createTarget', params);
    this.#opening = opening.catch(ignored);
    const { targetId } = await opening;
    const sessionId = this.#arrived.get(targetId);
    if (sessionId === undefined) throw new Error('the browser opened no page');
    this.#arrived.delete(targetId);
    return { targetId, sessionId };
  }

  async #receive(targetId: string, sessionId: string): Promise<void> {
    this.#arrived.set(targetId, sessionId);
    // Only then is it known whose page this is.
    await this.#opening;
    if (!this.#arrived.delete(targetId)) return;
    const steps: readonly (readonly [string, Params, string?])[] = [
      // It has to go on to be closed. Whatever it asks for by then is held back.
      ['Fetch.enable', {}, sessionId],
      ['Runtime.runIfWaitingForDebugger', {}, sessionId],
      ['Target.closeTarget', { targetId }],
    ];
    for (const step of steps) this.browser.call(...step).catch(ignored);
  }
}

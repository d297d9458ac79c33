import type { ChromiumProcess, OpenedTarget, Params } from '../chromium/ChromiumProcess';
import { ignored } from './ignored';

/**
 * Opens web pages for the app, and closes those that other pages try to open. The browser pauses each new
 * page, so a rejected one is closed before it has loaded anything.
 */
export class PageOpener {
  /** Sessions of new pages, keyed by their target. */
  readonly #arrived = new Map<string, string>();
  #opening: Promise<unknown> = Promise.resolve();

  constructor(private readonly browser: ChromiumProcess) {
    browser.onEvent.on((method, params) => {
      // Only new pages are paused. All others are existing pages that the app has attached itself to.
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

  /** Opens a page. The page stays paused until it receives `Runtime.runIfWaitingForDebugger`. */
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
    // Only after a running `open` has finished is it clear whether the app opened this page.
    await this.#opening;
    if (!this.#arrived.delete(targetId)) return;
    const steps: readonly (readonly [string, Params, string?])[] = [
      // A paused page can't be closed, so it is resumed with all its network requests blocked.
      ['Fetch.enable', {}, sessionId],
      ['Runtime.runIfWaitingForDebugger', {}, sessionId],
      ['Target.closeTarget', { targetId }],
    ];
    for (const step of steps) this.browser.call(...step).catch(ignored);
  }
}

import { Notice } from '../../shared/lifecycle';
import type { ChromiumProcess, OpenedTarget } from '../chromium/ChromiumProcess';
import { ignored } from './ignored';

/** Window that a web page has opened. */
export interface NewWindow extends OpenedTarget {
  /** Target of the page that opened the window. */
  readonly openerId: string;
  /** Frame of that page which opened the window. */
  readonly openerFrameId: string;
}

/**
 * Opens web pages for the app, and reports the windows that other pages open. The browser pauses each new
 * page, so a rejected one is closed before it has loaded anything.
 */
export class PageOpener {
  /** Emitted with a paused window, which must be shown or passed to `reject`. */
  readonly onWindow = new Notice<[NewWindow]>();
  /** Sessions of new pages, keyed by their target. */
  readonly #arrived = new Map<string, string>();
  #opening: Promise<unknown> = Promise.resolve();

  constructor(private readonly browser: ChromiumProcess) {
    browser.onEvent.on(({ method, params }) => {
      // Only new pages are paused. All others are existing pages that the app has attached itself to.
      if (method !== 'Target.attachedToTarget' || !params.waitingForDebugger) return;
      const { targetId, openerId, openerFrameId = openerId } = params.targetInfo;
      const target = { targetId, sessionId: params.sessionId };
      if (openerId === undefined || openerFrameId === undefined) void this.#receive(target);
      else this.onWindow.emit({ ...target, openerId, openerFrameId });
    });
  }

  async start(): Promise<void> {
    await this.browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }, { exclude: true }],
    });
  }

  /** Opens an empty page in a new window. */
  async open(): Promise<OpenedTarget> {
    // The browser doesn't pause pages that the app opens, so a real address would load before the page has its
    // guest script. This one loads nothing and, unlike `about:blank`, doesn't appear in the page's history.
    const opening = this.browser.send('Target.createTarget', { url: 'javascript:', newWindow: true });
    this.#opening = opening.catch(ignored);
    const { targetId } = await opening;
    const sessionId = this.#arrived.get(targetId);
    if (sessionId === undefined) throw new Error('the browser opened no page');
    this.#arrived.delete(targetId);
    return { targetId, sessionId };
  }

  /** Closes a paused page. */
  reject({ targetId, sessionId }: OpenedTarget): void {
    // A paused page can't be closed, so it is resumed with all its network requests blocked.
    this.browser.sendTo(sessionId, 'Fetch.enable').catch(ignored);
    this.browser.sendTo(sessionId, 'Runtime.runIfWaitingForDebugger').catch(ignored);
    this.browser.send('Target.closeTarget', { targetId }).catch(ignored);
  }

  async #receive(target: OpenedTarget): Promise<void> {
    this.#arrived.set(target.targetId, target.sessionId);
    // Only after a running `open` has finished is it clear whether the app opened this page.
    await this.#opening;
    if (this.#arrived.delete(target.targetId)) this.reject(target);
  }
}

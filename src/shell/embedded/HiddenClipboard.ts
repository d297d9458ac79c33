import { readFile } from 'node:fs/promises';
import { pathToFileURL } from 'node:url';
import { GUEST_BINDING } from '../../shared/guestWire';
import { Notice } from '../../shared/lifecycle';
import type { ClipboardContent } from '../../shared/webViewWire';
import type { ChromiumProcess, Params } from '../chromium/ChromiumProcess';

/**
 * Connects web pages with the system clipboard. A browser without a display has a clipboard of its own, which
 * only pages can access. A hidden page accesses it for the app, separate from the web pages and with
 * permissions that they don't have.
 */
export class HiddenClipboard {
  /** Emitted when a web page has copied something. */
  readonly onCopied = new Notice<[ClipboardContent]>();
  /** Session of the hidden page. */
  #opened: Promise<string> | null = null;

  constructor(
    private readonly browser: ChromiumProcess,
    private readonly script: string,
  ) {
    browser.onGone.on(() => {
      this.#opened = null;
    });
  }

  /**
   * Opens the hidden page. The browser must already show another page, because it can't open a hidden one
   * first.
   */
  open(): Promise<string> {
    this.#opened ??= this.#open();
    return this.#opened;
  }

  async fill(content: ClipboardContent): Promise<void> {
    const expression = `fillClipboard(${JSON.stringify(content)})`;
    await this.browser.call('Runtime.evaluate', { expression, awaitPromise: true }, await this.open());
  }

  async #open(): Promise<string> {
    const { browser, script } = this;
    const { browserContextId } = await browser.call<{ browserContextId: string }>(
      'Target.createBrowserContext',
    );
    const permissions = ['clipboardReadWrite', 'clipboardSanitizedWrite'];
    await browser.call('Browser.grantPermissions', { permissions, browserContextId });
    const { targetId } = await browser.call<{ targetId: string }>('Target.createTarget', {
      url: pathToFileURL(script).href,
      browserContextId,
      background: true,
      hidden: true,
    });
    const { sessionId } = await browser.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    browser.followSession(sessionId, (method, { payload }) => {
      if (method === 'Runtime.bindingCalled') {
        this.onCopied.emit(JSON.parse(payload as string) as ClipboardContent);
      }
    });
    const source = await readFile(script, 'utf8');
    const steps: readonly (readonly [string, Params])[] = [
      ['Runtime.enable', {}],
      ['Runtime.addBinding', { name: GUEST_BINDING }],
      ['Emulation.setFocusEmulationEnabled', { enabled: true }],
      ['Page.enable', {}],
      // The script runs immediately if the document already exists, or else when it is created.
      ['Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true }],
    ];
    await Promise.all(steps.map(([method, params]) => browser.call(method, params, sessionId)));
    return sessionId;
  }
}

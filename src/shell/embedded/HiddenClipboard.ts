import { readFile } from 'node:fs/promises';
import { pathToFileURL } from 'node:url';
import { GUEST_BINDING } from '../../shared/guestWire';
import { Notice } from '../../shared/lifecycle';
import type { ClipboardContent } from '../../shared/webViewWire';
import type { ChromiumProcess } from '../chromium/ChromiumProcess';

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
    await this.browser.sendTo(await this.open(), 'Runtime.evaluate', { expression, awaitPromise: true });
  }

  async #open(): Promise<string> {
    const { browser, script } = this;
    const { browserContextId } = await browser.send('Target.createBrowserContext');
    await browser.send('Browser.grantPermissions', {
      permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite'],
      browserContextId,
    });
    const { targetId } = await browser.send('Target.createTarget', {
      url: pathToFileURL(script).href,
      browserContextId,
      background: true,
      hidden: true,
    });
    const { sessionId } = await browser.attachTo(targetId);
    browser.followSession(sessionId, ({ method, params }) => {
      if (method === 'Runtime.bindingCalled') {
        this.onCopied.emit(JSON.parse(params.payload) as ClipboardContent);
      }
    });
    const source = await readFile(script, 'utf8');
    await Promise.all([
      browser.sendTo(sessionId, 'Runtime.enable'),
      browser.sendTo(sessionId, 'Runtime.addBinding', { name: GUEST_BINDING }),
      browser.sendTo(sessionId, 'Emulation.setFocusEmulationEnabled', { enabled: true }),
      browser.sendTo(sessionId, 'Page.enable'),
      // The script runs immediately if the document already exists, or else when it is created.
      browser.sendTo(sessionId, 'Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true }),
    ]);
    return sessionId;
  }
}

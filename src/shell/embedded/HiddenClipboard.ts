import { readFile } from 'node:fs/promises';
import { pathToFileURL } from 'node:url';
import { GUEST_BINDING } from '../../shared/guestWire';
import { Notice } from '../../shared/lifecycle';
import type { ClipboardContent } from '../../shared/webViewWire';
import type { ChromiumProcess, Params } from '../chromium/ChromiumProcess';

/**
 * Without windows the browser keeps a clipboard to itself, and lets no one but pages reach it. So a hidden page
 * of ours looks after it, apart from the web pages and with rights that they don't have.
 */
export class HiddenClipboard {
  /** A web page has copied something. */
  readonly onCopied = new Notice<[ClipboardContent]>();
  /** The session of the hidden page. */
  #opened: Promise<string> | null = null;

  constructor(
    private readonly browser: ChromiumProcess,
    private readonly script: string,
  ) {
    browser.onGone.on(() => {
      this.#opened = null;
    });
  }

  /** Only a browser that shows a page already can have hidden ones. */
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
      // Its document may be there by now, or still to come.
      ['Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true }],
    ];
    await Promise.all(steps.map(([method, params]) => browser.call(method, params, sessionId)));
    return sessionId;
  }
}

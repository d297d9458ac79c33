import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import type { WebSocket } from 'ws';
import { Notice, Question } from '../../shared/lifecycle';
import { type ClipboardContent, VIEW_CLOSED, VIEW_REFUSED } from '../../shared/webViewWire';
import type { ShellBrowser, WebView } from '../browser';
import { ChromiumProcess } from '../chromium/ChromiumProcess';
import type { ProtocolEvent } from '../chromium/protocol';
import type { PageConnection } from '../door/PageConnection';
import type { Rectangle, ShellDialogs, ShellPage, ShellWindow } from '../shell';
import { Downloads } from './Downloads';
import { EmbeddedView, type ViewKeeper } from './EmbeddedView';
import { fillFileField } from './fillFileField';
import { HiddenClipboard } from './HiddenClipboard';
import { Inspectors } from './Inspectors';
import { ignored } from './ignored';
import { type NewWindow, PageOpener } from './PageOpener';
import { PageSessions } from './PageSessions';
import { writeFirstPreferences } from './preferences';
import { refusePasswords } from './refusePasswords';
import { WaitingWindows } from './WaitingWindows';

export interface EmbeddedOptions {
  readonly program: string;
  /** Folder with the cookies, caches and storage of all embedded pages. */
  readonly profileFolder: string;
  readonly platform: NodeJS.Platform;
  /** Folder with the built scripts that run in the browser. */
  readonly scriptFolder: string;
  /** Returns the folder that the save dialog suggests for downloads. */
  readonly downloadFolder: () => string;
  readonly dialogs: ShellDialogs;
  readonly windowOf: (page: ShellPage) => ShellWindow | null;
  /** Returns the size of the user's screen in CSS pixels. */
  readonly screenSize: () => ScreenSize;
}

export interface EmbedRequest {
  readonly address: string;
  /** Id of the view to inspect with the developer tools. Replaces `address`. */
  readonly inspected: number | null;
  /**
   * User agent of the app's own page. Web pages get the same one, although the browser that loads them runs
   * without a display.
   */
  readonly userAgent: string;
}

const IDLE_MS = 5 * 60_000;

/** Names of the permissions in the DevTools protocol. Full screen needs no permission, only a click. */
const PERMISSION_NAMES: Readonly<Record<string, Protocol.Browser.PermissionType | undefined>> = {
  'clipboard-sanitized-write': 'clipboardSanitizedWrite',
  pointerLock: 'pointerLock',
};

type ScreenSize = Pick<Rectangle, 'width' | 'height'>;

/** Sets the resolution of the simulated screen, whose size is given in CSS pixels. */
async function setScreen(sessions: PageSessions, size: ScreenSize, scale: number): Promise<void> {
  const [screen] = (await sessions.send('Emulation.getScreenInfos')).screenInfos;
  if (!screen) return;
  await sessions.send('Emulation.updateScreen', {
    screenId: screen.id,
    width: Math.round(size.width * scale),
    height: Math.round(size.height * scale),
    devicePixelRatio: scale,
  });
}

/**
 * Runs a second browser that shows web pages inside the app's own. It has no display and no open port, and
 * starts with the first web page.
 */
export class EmbeddedBrowser implements ShellBrowser, ViewKeeper {
  permissions: readonly string[] = [];
  readonly onEmbed = new Notice<[address: string, question: Question]>();
  readonly onViewCreated = new Notice<[WebView]>();
  readonly onDownload: ShellBrowser['onDownload'];
  readonly platform: NodeJS.Platform;
  readonly #process: ChromiumProcess;
  readonly #opener: PageOpener;
  readonly #windows: WaitingWindows;
  readonly #downloads: Downloads;
  readonly #clipboard: HiddenClipboard;
  /** Views, keyed by their contents id. */
  readonly #views = new Map<number, EmbeddedView>();
  readonly #inspectors: Inspectors;
  #started: Promise<string> | null = null;
  #restTimer: NodeJS.Timeout | undefined;
  #ending: Promise<void> | null = null;
  #updating: Promise<void> = Promise.resolve();
  #lastId = 0;
  #scale = 1;

  constructor(private readonly options: EmbeddedOptions) {
    const { program, profileFolder, scriptFolder, platform, downloadFolder } = options;
    const process = new ChromiumProcess({ program, profileFolder, headless: true });
    this.#process = process;
    this.platform = platform;
    this.#opener = new PageOpener(process);
    this.#windows = new WaitingWindows((target) => this.#opener.reject(target));
    this.#opener.onWindow.on((opened) => this.#offer(opened));
    this.#inspectors = new Inspectors(process);
    this.#downloads = new Downloads(process, join(profileFolder, 'Loading'), ({ host }, name) =>
      options.dialogs.save(options.windowOf(host), {
        title: 'Save file',
        confirmLabel: 'Save',
        defaultPath: join(downloadFolder(), name),
      }),
    );
    this.onDownload = this.#downloads.onDownload;
    this.#clipboard = new HiddenClipboard(process, join(scriptFolder, 'clipboard', 'clipboard.js'));
    this.#clipboard.onCopied.on((content) => {
      for (const view of this.#views.values()) if (view.hasFocus) view.post('clipboard', content);
    });
    process.onEvent.on((event) => this.#notice(event));
    process.onGone.on((reason) => {
      this.#started = null;
      this.#scale = 1;
      if (this.#views.size > 0) console.error(`[browser] The browser of the web pages has ended: ${reason}`);
      for (const view of this.#views.values()) view.end();
    });
  }

  /** Shows a web page over a socket. The page is closed together with the socket. */
  async embed(host: PageConnection, socket: WebSocket, request: EmbedRequest): Promise<void> {
    const { address, inspected } = request;
    const question = new Question();
    if (inspected === null) this.onEmbed.emit(address, question);
    if (question.refused) {
      socket.close(VIEW_REFUSED);
      return;
    }
    // Messages from the page must wait until the view exists.
    socket.pause();
    clearTimeout(this.#restTimer);
    await this.#ending;
    this.#started ??= this.#start(request.userAgent);
    const guestScript = await this.#started;
    const opened = inspected === null ? this.#windows.take(host, address) : null;
    const target =
      opened?.target ??
      (await (inspected === null ? this.#opener.open() : this.#inspectors.targetFor(inspected)));
    const sessions = new PageSessions(this.#process, target, guestScript);
    this.#lastId += 1;
    const view = new EmbeddedView(this.#lastId, host, sessions, socket, this, address, opened?.opener);
    this.#views.set(view.contentsId, view);
    socket.once('close', () => {
      this.#views.delete(view.contentsId);
      this.#inspectors.forget(view);
      this.#closePage(view);
      this.#endAfterRest();
    });
    if (inspected === null) this.onViewCreated.emit(view);
    else this.#inspectors.show(view, inspected);
    // The first page must begin to load before the socket delivers its messages, which may request another address.
    if (inspected === null && !opened) await view.progress.loadFirst();
    socket.resume();
    this.#clipboard.open().catch((error: unknown) => {
      console.warn('[browser] web pages have no clipboard:', error);
    });
  }

  #closePage({ sessions }: EmbeddedView): void {
    this.#process.send('Target.closeTarget', { targetId: sessions.target.targetId }).catch(ignored);
  }

  get downloads(): readonly string[] {
    return this.#downloads.names;
  }

  close(): Promise<void> {
    return this.#process.close();
  }

  /**
   * Quits the browser after some time without web pages, because it uses much memory. The delay avoids a
   * restart if the user soon opens another one.
   */
  #endAfterRest(): void {
    clearTimeout(this.#restTimer);
    this.#restTimer = setTimeout(() => {
      if (this.#views.size > 0 || !this.#process.runs) return;
      if (this.downloads.length > 0) {
        this.#endAfterRest();
        return;
      }
      const gone = new Promise<unknown>((resolve) => this.#process.onGone.once(resolve));
      this.#ending = Promise.all([this.#process.close(), gone]).then(() => {
        this.#ending = null;
      });
    }, IDLE_MS).unref();
  }

  async fitView(view: EmbeddedView): Promise<void> {
    const views = [...this.#views.values()];
    const scale = Math.max(1, ...views.map((each) => each.scale));
    if (scale === this.#scale) {
      view.fit();
      return;
    }
    this.#scale = scale;
    // The browser limits screenshots to the resolution of its simulated screen. Changing this screen resets
    // the sizes of all views, so they must be set again.
    await setScreen(view.sessions, this.options.screenSize(), scale).catch(() => {});
    for (const each of views) each.fit();
  }

  updateVisibility(view: EmbeddedView): Promise<void> {
    // Updates run one after the other, because several pages may share an invisible window.
    const update = this.#updating.then(() => this.#updateWindowOf(view));
    this.#updating = update.catch(ignored);
    return update;
  }

  async #updateWindowOf(view: EmbeddedView): Promise<void> {
    view.windowId ??= await this.#windowIdOf(view);
    const { windowId } = view;
    const shown = [...this.#views.values()].find((each) => each.isShown && each.windowId === windowId);
    const bounds = { windowState: shown ? 'normal' : 'minimized' } as const;
    await this.#process.send('Browser.setWindowBounds', { windowId, bounds });
    if (shown)
      await this.#process.send('Target.activateTarget', { targetId: shown.sessions.target.targetId });
  }

  async #windowIdOf({ sessions }: EmbeddedView): Promise<number> {
    const { targetId } = sessions.target;
    const found = await this.#process.send('Browser.getWindowForTarget', { targetId });
    return found.windowId;
  }

  fillClipboard(content: ClipboardContent): Promise<void> {
    return this.#clipboard.fill(content);
  }

  async chooseFiles(
    { host, sessions }: EmbeddedView,
    field: Protocol.Page.FileChooserOpenedEvent,
    sessionId: string,
  ): Promise<void> {
    const { dialogs, windowOf } = this.options;
    await fillFileField(sessions, sessionId, field, (dialog) => dialogs.open(windowOf(host), dialog));
  }

  async print(view: EmbeddedView): Promise<void> {
    const { dialogs, windowOf, downloadFolder } = this.options;
    const { data } = await view.sessions.send('Page.printToPDF', {
      printBackground: true,
      preferCSSPageSize: true,
    });
    const name = view.progress.state.title
      .replace(/[\\/:*?"<>|\p{Cc}]+/gu, ' ')
      .trim()
      .slice(0, 100);
    const path = await dialogs.save(windowOf(view.host), {
      title: 'Print to PDF',
      confirmLabel: 'Save',
      defaultPath: join(downloadFolder(), `${name || 'Web page'}.pdf`),
    });
    if (path === null) return;
    await writeFile(path, Buffer.from(data, 'base64'));
    if (!view.host.destroyed) view.host.push('BROWSER_OPEN_TAB', pathToFileURL(path).href);
  }

  inspect(view: EmbeddedView): Promise<void> {
    return this.#inspectors.open(view);
  }

  async #start(userAgent: string): Promise<string> {
    writeFirstPreferences(this.options.profileFolder);
    const { width, height } = this.options.screenSize();
    this.#process.start([
      '--no-startup-window',
      // Keeps cookies without an expiry date, with which most portals remember who is signed in. Pages aren't
      // restored, because the browser starts without a window.
      '--restore-last-session',
      // Without a display, web pages would see a screen of 800 × 600 pixels.
      `--screen-info={${width}x${height}}`,
      `--user-agent=${userAgent.replace('Headless', '')}`,
      // Pages see a normal browser and not an automated one, because a user controls them. They also have no
      // functions for file and sign-in dialogs of the browser, which nobody would see here, so they use downloads,
      // file fields and sign-in windows instead.
      '--disable-blink-features=AutomationControlled,FileSystemAccessLocal,FedCm,WebIdentityDigitalCredentials',
      // Lets the app load its own extension. Recent browsers don't need this option.
      '--enable-unsafe-extension-debugging',
      // Web pages can't resolve the host name of the app's own server.
      '--host-resolver-rules=MAP dolva.localhost ~NOTFOUND',
    ]);
    const permissions = this.permissions.flatMap((name) => PERMISSION_NAMES[name] ?? []);
    await Promise.all([
      this.#opener.start(),
      this.#process.send('Browser.grantPermissions', { permissions }),
      this.#downloads.prepare(),
      refusePasswords(this.#process, join(this.options.profileFolder, 'Extension')),
    ]);
    this.#keepLogins().catch(ignored);
    return readFile(join(this.options.scriptFolder, 'guest', 'guest.js'), 'utf8');
  }

  /**
   * Opens an empty page that stays open. With its last window, the browser would delete all cookies without an expiry
   * date, and users would have to sign in again.
   */
  async #keepLogins(): Promise<void> {
    const { sessionId } = await this.#opener.open();
    await this.#process.sendTo(sessionId, 'Runtime.runIfWaitingForDebugger');
  }

  /** Lets the view whose page has opened a window offer it to the app. */
  #offer(opened: NewWindow): void {
    const views = [...this.#views.values()];
    const opener = views.find(({ sessions }) => sessions.target.targetId === opened.openerId);
    const asked = opener?.takeWindowRequest(opened.openerFrameId);
    if (!opener || !asked) {
      this.#opener.reject(opened);
      return;
    }
    const { address, sessionId } = asked;
    const isTaken = views.some((view) => view.host === opener.host && view.address === address);
    const tabAddress = this.#windows.add(opener, opened, address, isTaken);
    opener.offerWindow(address, sessionId, { tabAddress, refuse: () => this.#windows.refuse(tabAddress) });
  }

  #notice({ method, params }: ProtocolEvent): void {
    const viewWith = (fits: (view: EmbeddedView) => boolean) => [...this.#views.values()].find(fits);
    switch (method) {
      case 'Browser.downloadProgress':
        void this.#downloads.follow(params);
        return;
      case 'Browser.downloadWillBegin': {
        const view = viewWith(({ sessions }) => sessions.hasFrame(params.frameId));
        if (!view) return;
        this.#downloads.begin(params, view);
        // A tab that was opened with the address of a download would stay empty and load forever. A download in a
        // frame means that the tab shows a document, even if the browser hasn't reported it yet.
        const isWholePage = params.frameId === view.sessions.target.targetId;
        if (isWholePage && view.progress.document === '') this.#closePage(view);
        return;
      }
      case 'Target.detachedFromTarget': {
        const view = viewWith(({ sessions }) => sessions.target.sessionId === params.sessionId);
        if (view?.isShown) view.opener?.post('in-front');
        view?.end(VIEW_CLOSED);
        return;
      }
      default:
    }
  }
}

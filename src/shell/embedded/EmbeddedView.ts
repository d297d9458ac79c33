import type { Protocol } from 'devtools-protocol';
import type { WebSocket } from 'ws';
import type { GuestClick } from '../../shared/guestWire';
import { handle } from '../../shared/handlers';
import { Notice, Question } from '../../shared/lifecycle';
import { startsProgram } from '../../shared/pageSchemes';
import type { ClipboardContent, HostMessage, Surface, ViewMessage } from '../../shared/webViewWire';
import type { KeyPress, OpenedWindow, WebView } from '../browser';
import type { ProtocolEvent } from '../chromium/protocol';
import type { PageConnection } from '../door/PageConnection';
import type { MenuEntry } from '../shell';
import { guestHandlers } from './guestHandlers';
import { hostHandlers } from './hostHandlers';
import { ignored } from './ignored';
import { linesOf } from './menuLines';
import { PageInput } from './PageInput';
import { PageProgress } from './PageProgress';
import { PageSearch } from './PageSearch';
import type { GuestWorld, PageSessions } from './PageSessions';
import { pictureAddress } from './pictureAddress';
import { Screencast } from './Screencast';

/** Operations of the browser that its views need. */
export interface ViewKeeper {
  readonly platform: NodeJS.Platform;
  /** Sets the size and scale of the view, after adapting the browser's screen to this scale. */
  fitView(view: EmbeddedView): Promise<void>;
  /**
   * Minimizes the view's invisible window, or restores it with the page that is shown. This tells the web pages
   * whether they are visible.
   */
  updateVisibility(view: EmbeddedView): Promise<void>;
  fillClipboard(content: ClipboardContent): Promise<void>;
  chooseFiles(
    view: EmbeddedView,
    field: Protocol.Page.FileChooserOpenedEvent,
    sessionId: string,
  ): Promise<void>;
  inspect(view: EmbeddedView): Promise<void>;
  /** Saves the web page as a PDF file that the user chooses, and opens it. */
  print(view: EmbeddedView): Promise<void>;
}

/** Time in ms after a click or key press in which a web page may open a window. */
const WINDOW_MS = 5_000;
/** Time in ms after a click in another web page in which the page that it has opened may come to the front. */
const FOLLOW_MS = 1000;
/** Zoom factor between two levels. */
const ZOOM_STEP = 1.2;

/**
 * Web page with its connection to the page of the app that shows it. It is closed together with this
 * connection.
 */
export class EmbeddedView implements WebView {
  readonly onNewWindowRefused = new Notice<[address: string, askedBy: string, opened?: OpenedWindow]>();
  readonly onNavigate = new Notice<[address: string, question: Question]>();
  readonly onKeyDown = new Notice<[key: KeyPress, question: Question]>();
  readonly onContextMenu = new Notice<[GuestClick]>();
  readonly progress: PageProgress;
  readonly input: PageInput;
  readonly screencast: Screencast;
  readonly search: PageSearch;
  surface: Surface = { width: 800, height: 600, scale: 1, isDark: false };
  hasFocus = false;
  /** Whether the app's page shows the web page at the moment. */
  isShown: boolean;
  /** Id of the browser's invisible window, or null until it is known. */
  windowId: number | null = null;
  menu: readonly MenuEntry[] = [];
  /** Element on which the last menu was opened, with the frame that contains it. */
  clicked: { readonly click: GuestClick; readonly world: GuestWorld } | null = null;
  /** Frame that contains the field which the app's page is filling. */
  fieldWorld: GuestWorld | undefined;
  /** Time of the last click, key press or typed address in the web page. */
  usedAt = 0;
  #zoomLevel = 0;
  /** Times of clicks and key presses in the web page that haven't been used to open a window yet. */
  #presses: readonly number[] = [];
  #isPrinting = false;
  /** Whether the page may print without a click, as print views do when they have loaded. */
  #mayPrint: boolean;
  /** Addresses for which windows were last requested, keyed by the session of the requesting frame. */
  readonly #windowRequests = new Map<string, string>();

  constructor(
    readonly contentsId: number,
    readonly host: PageConnection,
    readonly sessions: PageSessions,
    private readonly socket: WebSocket,
    readonly keeper: ViewKeeper,
    /** Address with which the tab was opened. */
    readonly address: string,
    /** View whose web page opened this one in a new window. */
    readonly opener?: EmbeddedView,
  ) {
    this.#mayPrint = opener !== undefined;
    // The tab of a window that a web page has opened comes to the front at once.
    this.isShown = opener !== undefined;
    this.progress = new PageProgress(sessions, address);
    this.search = new PageSearch(sessions);
    this.input = new PageInput(sessions, keeper.platform);
    this.screencast = new Screencast(sessions, (picture) => socket.send(picture, () => {}));
    this.progress.onChange.on((state) => {
      this.post('state', state);
      // A new document doesn't know yet whether it has the focus.
      if (!state.loading) this.tellFocus();
    });
    sessions.onEvent.on((event, sessionId) => this.#notice(event, sessionId));
    sessions.onGuest.on((message, world) => handle(guestHandlers(this, world), message));
    const fromHost = hostHandlers(this);
    socket.on('message', (data: Buffer) =>
      handle(fromHost, JSON.parse(data.toString('utf8')) as HostMessage),
    );
    socket.once('close', () => this.screencast.show(false));
    this.post('ready', contentsId);
    this.post('state', this.progress.state);
  }

  get canGoBack(): boolean {
    return this.progress.state.canGoBack;
  }

  get canGoForward(): boolean {
    return this.progress.state.canGoForward;
  }

  get zoomLevel(): number {
    return this.#zoomLevel;
  }

  set zoomLevel(level: number) {
    this.#zoomLevel = level;
    this.input.zoom = ZOOM_STEP ** level;
    this.keeper.fitView(this).catch(ignored);
  }

  /** Number of device pixels per CSS pixel of the web page. */
  get scale(): number {
    return this.surface.scale * this.input.zoom;
  }

  /** Records a click or key press in the web page, which allows it to open one window. */
  press(): void {
    this.usedAt = Date.now();
    this.#presses = [...this.#recentPresses(), this.usedAt];
  }

  /**
   * Returns the request for a window that the browser has just opened. A frame waits while its window is being
   * opened, so its last request is the right one. Earlier requests were blocked by the browser.
   */
  takeWindowRequest(frameId: string): { readonly address: string; readonly sessionId: string } | null {
    const sessionId = this.sessions.sessionOf(frameId) ?? '';
    const address = this.#windowRequests.get(sessionId);
    this.#windowRequests.delete(sessionId);
    return address === undefined ? null : { address, sessionId };
  }

  /**
   * Reports that a web page wants to open an address in a window, so that the app can show it in a tab. `opened`
   * is the window if the browser has already opened it.
   */
  offerWindow(address: string, sessionId: string, opened?: OpenedWindow): void {
    const presses = this.#recentPresses();
    if (presses.length === 0) {
      opened?.refuse();
      return;
    }
    this.#presses = presses.slice(1);
    if (startsProgram(address)) {
      opened?.refuse();
      this.tellBlockedProgram();
      return;
    }
    // Frames of other sites have separate sessions.
    const isPage = sessionId === this.sessions.target.sessionId;
    this.onNewWindowRefused.emit(address, isPage ? this.progress.document : '', opened);
  }

  /** Tells the user that the web page tried to start another program. */
  tellBlockedProgram(): void {
    this.post(
      'notice',
      'This page can’t start other programs here. Choose “Open in system browser” and try it there.',
    );
  }

  /** Prints the web page after one of its frames has asked for it. */
  print(world: GuestWorld): void {
    const isAllowed = this.#mayPrint || this.#recentPresses().length > 0;
    const isPage = world.frameId === this.sessions.target.targetId;
    const printed = () => void this.sessions.guest('printed', [], world).catch(ignored);
    if (this.#isPrinting || !isAllowed) {
      printed();
      return;
    }
    this.#isPrinting = true;
    this.#mayPrint = false;
    // The page can't ask again until the user has clicked.
    this.#presses = [];
    const printing = isPage
      ? this.keeper.print(this)
      : Promise.reject(new Error('a frame can’t be printed alone'));
    printing
      .catch((error: unknown) => {
        console.warn('[browser] a web page could not be printed:', error);
        this.post(
          'notice',
          'This can’t be printed here. Choose “Open in system browser” and print it there.',
        );
      })
      .finally(() => {
        this.#isPrinting = false;
        printed();
      });
  }

  /** Whether a frame of the page has input that would be lost if the page were closed. */
  async hasUnsavedInput(): Promise<boolean> {
    const answers = await Promise.all(
      this.sessions
        .frameWorlds()
        // Fails if the frame is removed in the meantime.
        .map((world) => this.sessions.guest('hasUnsavedInput', [], world).catch(() => false)),
    );
    return answers.includes(true);
  }

  post(...message: ViewMessage): void {
    this.socket.send(JSON.stringify(message), () => {});
  }

  goBack(): void {
    this.progress.go(-1).catch(ignored);
  }

  goForward(): void {
    this.progress.go(1).catch(ignored);
  }

  reload(): void {
    if (this.progress.isFormResponse) {
      this.post('dialog', { type: 'resend', message: '', defaultText: '', address: this.progress.document });
    } else this.progress.reload().catch(ignored);
  }

  /** Reloads a page whose file has changed, unless the user has filled in something. */
  showNewVersion(): void {
    this.sessions
      .guest('isFilled', [])
      .then((isFilled) => {
        if (!isFilled) {
          this.reload();
          return;
        }
        const name = this.progress.state.title || 'This page';
        this.post('notice', `${name} has changed. Save what you filled in, and then reload the page.`);
      })
      .catch(ignored);
  }

  stop(): void {
    this.sessions
      .send('Page.stopLoading')
      // The browser reports nothing for a first page without content.
      .then(() => this.progress.refresh({ loading: false }))
      .catch(ignored);
  }

  showMenu(menu: readonly MenuEntry[]): void {
    this.menu = menu;
    this.post('menu', linesOf(menu));
  }

  copyText(text: string): void {
    this.post('clipboard', { text });
  }

  copyImage(): void {
    if (!this.clicked) return;
    const { click, world } = this.clicked;
    pictureAddress(this.sessions, click.source, world)
      .then((image) => this.post('clipboard', { image }))
      .catch((error: unknown) => console.warn('[browser] the picture could not be copied:', error));
  }

  inspect(): void {
    this.keeper.inspect(this).catch((error: unknown) => {
      console.warn('[browser] the inspector could not be opened:', error);
    });
  }

  /**
   * Sends the size and colour scheme to the web page. When zoomed in, the page has fewer CSS pixels on the
   * same area.
   */
  readonly fit = (): void => {
    const { width, height, isDark } = this.surface;
    const { zoom } = this.input;
    this.sessions.tell('Emulation.setDeviceMetricsOverride', {
      width: Math.round(width / zoom),
      height: Math.round(height / zoom),
      deviceScaleFactor: this.scale,
      mobile: false,
    });
    this.sessions.tellAll('Emulation.setEmulatedMedia', {
      features: [{ name: 'prefers-color-scheme', value: isDark ? 'dark' : 'light' }],
    });
    this.screencast.fit(this.surface);
  };

  tellFocus(): void {
    this.sessions.askEverywhere(`guest.focus(${this.hasFocus})`);
  }

  end(code?: number): void {
    this.socket.close(code);
  }

  #recentPresses(): readonly number[] {
    return this.#presses.filter((time) => Date.now() - time < WINDOW_MS);
  }

  #notice(event: ProtocolEvent, sessionId: string): void {
    const { method, params } = event;
    switch (method) {
      case 'Page.screencastFrame':
        this.screencast.take(params);
        return;
      case 'Page.windowOpen':
        this.#windowRequests.set(sessionId, params.url);
        return;
      case 'Page.frameStartedNavigating':
        if (params.frameId === this.sessions.target.targetId) this.#askToLeave(params);
        return;
      case 'Fetch.requestPaused':
        this.#continueLoading(params, sessionId);
        return;
      case 'Page.javascriptDialogOpening':
        this.post('dialog', {
          type: params.type,
          message: params.message,
          defaultText: params.defaultPrompt ?? '',
          address: params.url,
        });
        return;
      case 'Page.javascriptDialogClosed':
        this.post('dialog-gone');
        return;
      case 'Page.fileChooserOpened':
        this.keeper.chooseFiles(this, params, sessionId).catch(ignored);
        return;
      default:
        this.progress.follow(event).catch(ignored);
    }
  }

  /**
   * Continues to load a document, unless its server redirects to another program. The browser would ask about the
   * program in an invisible window, and the page would not respond to clicks until then.
   */
  #continueLoading(
    { requestId, request, responseStatusCode = 0, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent,
    sessionId: string,
  ): void {
    const location = responseHeaders.find(({ name }) => name.toLowerCase() === 'location');
    const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400;
    const target = isRedirect && location ? URL.parse(location.value, request.url) : null;
    if (!target || !startsProgram(target.href)) {
      this.sessions.sendTo(sessionId, 'Fetch.continueRequest', { requestId }).catch(ignored);
      return;
    }
    const errorReason = 'Aborted';
    this.sessions.sendTo(sessionId, 'Fetch.failRequest', { requestId, errorReason }).catch(ignored);
    this.tellBlockedProgram();
  }

  #askToLeave({ url, navigationType }: Protocol.Page.FrameStartedNavigatingEvent): void {
    if (/sameDocument$/i.test(navigationType)) return;
    const question = new Question();
    this.onNavigate.emit(url, question);
    if (question.refused) {
      this.sessions.tell('Page.stopLoading');
      return;
    }
    // Clicks on the previous page don't allow the next one to open windows.
    this.#presses = [];
    // Links can load their page in a tab that is already open. They would seem dead if it stayed hidden.
    const isFollowed = this.opener !== undefined && Date.now() - this.opener.usedAt < FOLLOW_MS;
    if (!this.isShown && isFollowed) this.post('in-front');
  }
}

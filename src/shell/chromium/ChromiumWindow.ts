import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { isAgreed, Notice, type Question } from '../../shared/lifecycle';
import { HANDED_FILES } from '../../shared/pageWire';
import type { Door } from '../door/Door';
import type { PageConnection } from '../door/PageConnection';
import type { MainWindowOptions, Rectangle, ShellWindow, WindowState } from '../shell';
import { type ChromiumBrowser, SLIVER } from './ChromiumBrowser';
import type { OpenedTarget } from './ChromiumProcess';
import { failurePage } from './failurePage';
import type { ProtocolEvent } from './protocol';

interface Opened extends OpenedTarget {
  readonly windowId: number;
  readonly workArea: WorkArea;
}

export interface ChromiumWindowOptions extends MainWindowOptions {
  readonly maximized: boolean;
}

/** Area of the screen that windows can use, without panels and the like. */
type WorkArea = readonly [x: number, y: number, width: number, height: number];

const FIRST_FRAME_MS = 1000;
const WORK_AREA = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]';
/** Number of crashes within a minute after which a page isn't loaded again. */
const MAX_CRASHES = 3;
const CRASHED_OFTEN =
  'The page of this window has crashed three times within a minute, so Dolva has stopped reloading it. Close this window and start Dolva again. If this doesn’t help, update the browser that displays Dolva’s windows.';
const CRASH_PERIOD_MS = 60_000;
/** Time in ms that a busy page has to save its data before its window closes. */
const SAVE_MS = 4000;

/**
 * Time in ms without a resize event after which the browser is asked for the new size. Dragging an edge
 * causes many events per second.
 */
const RESIZE_DEBOUNCE_MS = 60;

export class ChromiumWindow implements ShellWindow {
  readonly onReadyToShow = new Notice();
  readonly onFocus = new Notice();
  readonly onClose = new Notice<[Question]>();
  readonly onClosed = new Notice();
  readonly onStateChanged = new Notice<[state: WindowState, before: WindowState]>();
  readonly #opened: Promise<Opened>;
  readonly #onPainted = new Notice();
  #targetId: string | null = null;
  #state: WindowState = 'normal';
  #bounds: Rectangle;
  #background: string;
  /** Address of the running navigation, or null if there is none. */
  #destination: string | null = null;
  #restTimer: NodeJS.Timeout | undefined;
  /** Resolves when the window has its final position and size. */
  readonly #placed: Promise<Opened>;
  #crashes: readonly number[] = [];

  constructor(
    private readonly browser: ChromiumBrowser,
    private readonly door: Door,
    readonly page: PageConnection,
    private readonly options: ChromiumWindowOptions,
  ) {
    const { width, height, x = 0, y = 0 } = options.bounds;
    this.#bounds = { x, y, width, height };
    this.#background = options.background;
    this.#opened = this.#open();
    this.#opened.catch((error: unknown) => {
      // The app may quit before the window has opened.
      if (!this.destroyed) console.error('[shell] the window could not be opened:', error);
      this.gone();
    });
    const painted = this.browser.headless ? null : this.#firstFrame();
    this.#placed = this.#opened.then((opened) => this.#place(opened, painted));
    // Errors are reported above. This handler only prevents an unhandled rejection.
    this.#placed.catch(() => {});
    page.onCrashed.on(() => this.#loadAgain());
    // A browser whose network process has crashed continues without its cookies.
    page.onCookieLost.on(() =>
      this.#whenOpen(({ sessionId }) =>
        this.browser.sendTo(sessionId, 'Network.setCookie', this.door.newCookieOf(page)),
      ),
    );
    page.onLoaded.on(() => this.onReadyToShow.emit());
    page.onWindowChange.on((change) => {
      if (change === 'focus') this.onFocus.emit();
      if (change === 'bounds') this.#afterRest();
    });
  }

  get id(): number {
    return this.page.id;
  }

  get destroyed(): boolean {
    return this.page.destroyed;
  }

  get state(): WindowState {
    return this.#state;
  }

  get bounds(): Rectangle {
    return this.#bounds;
  }

  isTarget(targetId: string): boolean {
    return this.#targetId === targetId;
  }

  /** Called when the browser has closed the window. */
  gone(): void {
    if (this.destroyed) return;
    clearTimeout(this.#restTimer);
    this.page.destroy();
    this.onClosed.emit();
  }

  openPage(query: string): void {
    this.#whenOpen(async ({ sessionId }) => {
      const url = this.door.entranceOf(this.page, query);
      await this.browser.sendTo(sessionId, 'Page.navigate', { url });
    });
  }

  /**
   * Returns the paths of the files that the page has selected. Files without a path on disk have an empty
   * string.
   */
  async pathsOfFiles(count: number): Promise<readonly string[]> {
    const { sessionId } = await this.#opened;
    const pathOf = async (index: number): Promise<string> => {
      const expression = `${HANDED_FILES}[${index}]`;
      const { result } = await this.browser.sendTo(sessionId, 'Runtime.evaluate', {
        expression,
        objectGroup: HANDED_FILES,
      });
      const { objectId } = result;
      if (objectId === undefined) return '';
      const file = await this.browser.sendTo(sessionId, 'DOM.getFileInfo', { objectId });
      return file.path;
    };
    const paths = await Promise.all(
      Array.from({ length: count }, (_, index) => pathOf(index).catch(() => '')),
    );
    // Without this, the page could never release its file objects.
    await this.browser.sendTo(sessionId, 'Runtime.releaseObjectGroup', { objectGroup: HANDED_FILES });
    return paths;
  }

  // Windows of this browser can't be hidden. They are visible as soon as they have a page.
  show(): void {}

  focus(): void {
    this.#whenOpen(({ targetId }) => this.browser.send('Target.activateTarget', { targetId }));
  }

  minimize(): void {
    this.#setState('minimized');
  }

  maximize(): void {
    this.#setState('maximized');
  }

  restore(): void {
    this.#setState('normal');
  }

  close(): void {
    if (isAgreed(this.onClose)) this.destroy();
  }

  destroy(): void {
    this.#whenOpen(async ({ targetId, sessionId }) => {
      // The browser itself closes a page after half a second, even if the page was too busy to save its data.
      const expression = "void dispatchEvent(new Event('pagehide'))";
      const saving = this.browser.sendTo(sessionId, 'Runtime.evaluate', { expression }).catch(() => {});
      await Promise.race([saving, wait(SAVE_MS, null, { ref: false })]);
      await this.browser.send('Target.closeTarget', { targetId });
    });
  }

  setBounds({ x, y, width, height }: Rectangle): void {
    this.#whenPlaced(async ({ windowId }) => {
      const bounds = { left: x, top: y, width, height };
      await this.browser.send('Browser.setWindowBounds', { windowId, bounds });
    });
  }

  setBackground(colour: string): void {
    if (colour === this.#background) return;
    this.#background = colour;
    this.#whenOpen(({ sessionId }) => this.#paint(sessionId));
  }

  async #open(): Promise<Opened> {
    const address = startingAddress(this.door, this.id, this.#background);
    const target = await this.browser.openWindow(
      address,
      this.browser.headless ? this.options.bounds : SLIVER,
    );
    this.#targetId = target.targetId;
    this.browser.followSession(target.sessionId, (event) => this.#notice(target, event));
    const [{ windowId }, { result: workArea }] = await Promise.all([
      this.browser.send('Browser.getWindowForTarget', { targetId: target.targetId }),
      // Evaluated before the page navigates, because the navigation could discard the result.
      this.browser.sendTo(target.sessionId, 'Runtime.evaluate', {
        expression: WORK_AREA,
        returnByValue: true,
      }),
      this.browser.sendTo(target.sessionId, 'Page.enable'),
      this.browser.sendTo(target.sessionId, 'Page.setLifecycleEventsEnabled', { enabled: true }),
      this.#allowMicrophone(),
      this.#paint(target.sessionId),
      this.browser.isMadeDark && this.#showLightSystem(target.sessionId),
    ]);
    // Grants access to the clipboard without asking the user, as any other program has it.
    const permission = { name: 'clipboard-read' };
    this.browser
      .send('Browser.setPermission', { permission, setting: 'granted', origin: this.door.origin })
      .catch(() => {});
    return { ...target, windowId, workArea: workArea.value };
  }

  #firstFrame(): Promise<void> {
    return new Promise((resolve) => {
      this.#onPainted.once(resolve);
      void this.#opened.then(() => setTimeout(resolve, FIRST_FRAME_MS).unref(), resolve);
    });
  }

  async #place(opened: Opened, painted: Promise<void> | null): Promise<Opened> {
    const { windowId, workArea } = opened;
    const { width, height } = this.options.bounds;
    // Without a display, the browser simulates a screen that is smaller than our windows.
    const area: WorkArea = this.browser.headless ? [0, 0, width, height] : workArea;
    const bounds = boundsIn(area, this.options.bounds);
    await painted;
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds });
    this.#take(bounds);
    if (this.options.maximized) {
      const maximized = { windowState: 'maximized' } as const;
      await this.browser.send('Browser.setWindowBounds', { windowId, bounds: maximized });
      this.#take(maximized);
    }
    return opened;
  }

  /**
   * Loads the page again after a crash, instead of showing the browser's own error page. Stops after repeated
   * crashes.
   */
  #loadAgain(): void {
    const now = Date.now();
    this.#crashes = [...this.#crashes.filter((time) => time > now - CRASH_PERIOD_MS), now];
    console.error('[shell] the page of a window has crashed.');
    if (this.#crashes.length < MAX_CRASHES) {
      this.openPage(new URLSearchParams({ intro: '0' }).toString());
      return;
    }
    console.error(`[shell] ${CRASHED_OFTEN}`);
    const url = failurePage('This window has stopped', CRASHED_OFTEN);
    this.#whenOpen(({ sessionId }) => this.browser.sendTo(sessionId, 'Page.navigate', { url }));
  }

  /**
   * Grants the microphone permission. Otherwise the browser would ask whether to trust the app's own window.
   */
  #allowMicrophone(): Promise<unknown> {
    return this.browser
      .send('Browser.setPermission', {
        origin: this.door.origin,
        permission: { name: 'microphone' },
        setting: 'granted',
      })
      .catch((error: unknown) => console.warn('[shell] the browser will ask for the microphone:', error));
  }

  #notice({ targetId, sessionId }: OpenedTarget, { method, params }: ProtocolEvent): void {
    // Embedded frames cause the same events. The id of the top frame equals the id of its target.
    const isOwn = (frameId: string) => frameId === targetId;
    switch (method) {
      case 'Page.frameRequestedNavigation':
        // Other attempts to leave the page are handled in its bridge.
        if (isOwn(params.frameId) && params.reason === 'reload') this.#destination = params.url;
        return;
      case 'Page.frameStartedNavigating':
        if (isOwn(params.frameId) && !/sameDocument$/i.test(params.navigationType)) {
          this.#destination = params.url;
        }
        return;
      case 'Page.frameNavigated':
        if (isOwn(params.frame.id)) this.#destination = null;
        return;
      // Also reported for navigations that load no page, such as downloads.
      case 'Page.frameStoppedLoading':
        if (isOwn(params.frameId)) this.#destination = null;
        return;
      case 'Page.lifecycleEvent':
        if (params.name === 'firstPaint') this.#onPainted.emit();
        return;
      case 'Page.windowOpen':
        this.page.onNewWindowRefused.emit(params.url);
        return;
      case 'Page.javascriptDialogOpening': {
        const accept = params.type === 'beforeunload' && this.#mayUnload();
        this.browser.sendTo(sessionId, 'Page.handleJavaScriptDialog', { accept }).catch(() => {});
      }
    }
  }

  /**
   * Returns whether the page may be unloaded. The browser asks this before it closes, reloads or navigates
   * the page.
   */
  #mayUnload(): boolean {
    const destination = this.#destination;
    this.#destination = null;
    if (destination === null) return isAgreed(this.onClose);
    if (destination.startsWith(`${this.door.origin}/`)) return true;
    this.page.onLeaveRefused.emit(destination);
    return false;
  }

  #whenOpen(work: (opened: Opened) => Promise<unknown>): void {
    this.#after(this.#opened, work);
  }

  #whenPlaced(work: (opened: Opened) => Promise<unknown>): void {
    this.#after(this.#placed, work);
  }

  #after(ready: Promise<Opened>, work: (opened: Opened) => Promise<unknown>): void {
    ready
      .then((opened) => (this.destroyed ? undefined : work(opened)))
      .catch((error: unknown) => {
        // Errors don't matter if the window is being closed.
        if (!this.destroyed) console.error('[shell] the window could not be changed:', error);
      });
  }

  #setState(windowState: WindowState): void {
    this.#whenPlaced(async ({ windowId }) => {
      // The browser can only switch between minimized and maximized through the normal state.
      if (windowState !== 'normal' && this.#state !== 'normal') {
        await this.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
      }
      await this.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
      await this.#refresh(windowId);
    });
  }

  #paint(sessionId: string): Promise<unknown> {
    const value = Number.parseInt(this.#background.slice(1), 16);
    const color = { r: value >> 16, g: (value >> 8) & 255, b: value & 255, a: 1 };
    return this.browser.sendTo(sessionId, 'Emulation.setDefaultBackgroundColorOverride', { color });
  }

  /** Reports a light system to pages that follow the system theme, although the browser runs in dark mode. */
  #showLightSystem(sessionId: string): Promise<unknown> {
    const features = [{ name: 'prefers-color-scheme', value: 'light' }];
    return this.browser.sendTo(sessionId, 'Emulation.setEmulatedMedia', { features });
  }

  #afterRest(): void {
    clearTimeout(this.#restTimer);
    this.#restTimer = setTimeout(
      () => this.#whenPlaced(({ windowId }) => this.#refresh(windowId)),
      RESIZE_DEBOUNCE_MS,
    );
    this.#restTimer.unref();
  }

  async #refresh(windowId: number): Promise<void> {
    const { bounds } = await this.browser.send('Browser.getWindowBounds', { windowId });
    this.#take(bounds);
    const { minWidth, minHeight } = this.options;
    const tooSmall = this.#bounds.width < minWidth || this.#bounds.height < minHeight;
    if (this.#state !== 'normal' || !tooSmall) return;
    const size = {
      width: Math.max(minWidth, this.#bounds.width),
      height: Math.max(minHeight, this.#bounds.height),
    };
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds: size });
    this.#take(size);
  }

  #take(given: Protocol.Browser.Bounds): void {
    const { x, y, width, height } = this.#bounds;
    this.#bounds = {
      x: given.left ?? x,
      y: given.top ?? y,
      width: given.width ?? width,
      height: given.height ?? height,
    };
    const before = this.#state;
    this.#state = given.windowState ?? before;
    if (this.#state !== before) this.onStateChanged.emit(this.#state, before);
  }
}

/** Returns the initial address of a window, which it shows until its page has loaded. */
export function startingAddress(
  { origin }: Pick<Door, 'origin'>,
  window: number,
  background: string,
): string {
  return `${origin}/starting?window=${window}&background=${background.replace('#', '')}`;
}

/** Returns the bounds of a window: at the wanted position or centred, and never larger than the screen. */
function boundsIn(
  [left, top, ...area]: WorkArea,
  wanted: MainWindowOptions['bounds'],
): Required<Omit<Protocol.Browser.Bounds, 'windowState'>> {
  const width = Math.min(wanted.width, area[0]);
  const height = Math.min(wanted.height, area[1]);
  return {
    left: wanted.x ?? left + Math.round((area[0] - width) / 2),
    top: wanted.y ?? top + Math.round((area[1] - height) / 2),
    width,
    height,
  };
}

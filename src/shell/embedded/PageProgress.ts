import { Notice } from '../../shared/lifecycle';
import { firstState, type ViewState } from '../../shared/webViewWire';
import type { Params } from '../chromium/ChromiumProcess';
import type { PageSessions } from './PageSessions';

interface History {
  readonly currentIndex: number;
  readonly entries: readonly { readonly id: number; readonly url: string; readonly title: string }[];
}

interface FrameFacts {
  readonly id: string;
  readonly url: string;
  readonly unreachableUrl?: string;
}

const PASSWORD_WANTED =
  'This site asks for a name and a password in a window of the browser’s own, which Dolva can’t show. Open the page in your system browser.';
/** The engine's error page names the reason in an element of its own, but none when a password is missing. */
const READ_REASON = `performance.getEntriesByType('navigation')[0]?.responseStatus === 401
  ? ${JSON.stringify(PASSWORD_WANTED)}
  : document.querySelector('.error-code, #error-code')?.textContent ?? ''`;

/** Where the web page is in its history, and how far its loading has come. */
export class PageProgress {
  readonly onChange = new Notice<[ViewState]>();
  #state: ViewState;
  #document = '';

  constructor(
    private readonly sessions: PageSessions,
    address: string,
  ) {
    this.#state = firstState(address);
  }

  get state(): ViewState {
    return this.#state;
  }

  /** The address of the page that can act now. The history tells of a new one a moment later. */
  get document(): string {
    return this.#document;
  }

  /** Takes in what the page's own session tells. */
  async follow(method: string, params: Params): Promise<void> {
    const { targetId } = this.sessions.target;
    switch (method) {
      case 'Page.frameStartedLoading':
        if (params.frameId !== targetId) return;
        // The browser tries a failed page again by itself: until another one is there, the failure stands.
        this.#change({ loading: true });
        return;
      case 'Page.frameNavigated': {
        const { id, url, unreachableUrl } = params.frame as FrameFacts;
        if (id !== targetId) return;
        this.#document = url;
        return this.refresh(unreachableUrl === undefined ? { failure: null } : {});
      }
      case 'Page.navigatedWithinDocument':
        if (params.frameId === targetId) await this.refresh();
        return;
      case 'Page.frameStoppedLoading': {
        if (params.frameId !== targetId) return;
        const failure = await this.#failure();
        await this.refresh({ loading: false, failure });
        return;
      }
      case 'Inspector.targetCrashed': {
        const { address } = this.#state;
        this.#change({ loading: false, failure: { address, reason: 'It has stopped working.' } });
      }
    }
  }

  async refresh(more: Partial<ViewState> = {}): Promise<void> {
    const { currentIndex, entries } = await this.#history();
    const { url = this.#state.address, title = '' } = entries[currentIndex] ?? {};
    this.#change({
      ...more,
      address: url,
      title,
      canGoBack: currentIndex > 0,
      canGoForward: currentIndex < entries.length - 1,
    });
  }

  async go(steps: -1 | 1): Promise<void> {
    const { currentIndex, entries } = await this.#history();
    const entry = entries[currentIndex + steps];
    if (entry) await this.sessions.call('Page.navigateToHistoryEntry', { entryId: entry.id });
  }

  #history(): Promise<History> {
    return this.sessions.call<History>('Page.getNavigationHistory');
  }

  async #failure(): Promise<ViewState['failure']> {
    // A page that nobody serves has failed before its session can tell of it.
    const { frameTree } = await this.sessions.call<{ frameTree: { frame: FrameFacts } }>('Page.getFrameTree');
    const { url, unreachableUrl: address } = frameTree.frame;
    this.#document = url;
    if (address === undefined) return null;
    const reason = await this.sessions.ask(READ_REASON).catch(() => null);
    return { address, reason: String(reason || 'There was no answer.') };
  }

  #change(change: Partial<ViewState>): void {
    const before = JSON.stringify(this.#state);
    this.#state = { ...this.#state, ...change };
    if (JSON.stringify(this.#state) !== before) this.onChange.emit(this.#state);
  }
}

import { Notice } from '../../shared/lifecycle';
import { firstState, type ViewState } from '../../shared/webViewWire';
import type { ProtocolEvent } from '../chromium/protocol';
import { ignored } from './ignored';
import type { PageSessions } from './PageSessions';

export const PASSWORD_WANTED =
  'This site asks for a name and a password in a browser dialog, which Dolva can’t show. Open the page in your system browser.';
/** The browser's error page contains the reason in an element. It contains none if a password is required. */
const READ_REASON = `performance.getEntriesByType('navigation')[0]?.responseStatus === 401
  ? ${JSON.stringify(PASSWORD_WANTED)}
  : document.querySelector('.error-code, #error-code')?.textContent ?? ''`;

/** Forms are often answered with a redirect to a page that can be reloaded safely, even at the same address. */
const WAS_REDIRECTED = "performance.getEntriesByType('navigation')[0]?.redirectCount > 0";

/** Explanations of certificate errors, keyed by the code that the browser shows. */
const CERTIFICATE_PROBLEMS: Readonly<Record<string, string>> = {
  ERR_CERT_AUTHORITY_INVALID: 'comes from an issuer that this computer doesn’t know',
  ERR_CERT_COMMON_NAME_INVALID: 'belongs to another address',
  ERR_CERT_DATE_INVALID: 'has expired or isn’t valid yet',
  ERR_CERT_REVOKED: 'was revoked',
};

/** Returns the reason of a failure in words. */
function failureReason(code: string): string {
  const [name] = /ERR_CERT_\w+/.exec(code) ?? [];
  if (name === undefined) return code || 'The server did not respond.';
  const problem = CERTIFICATE_PROBLEMS[name] ?? 'isn’t valid';
  return `The certificate of this site ${problem}. If you trust the site, open it in your system browser.`;
}

/** Tracks the loading state and the history of a web page. */
export class PageProgress {
  readonly onChange = new Notice<[ViewState]>();
  #state: ViewState;
  #document = '';
  /** Address to which a form is being sent, while the response is loading. */
  #formAddress: string | null = null;
  /** Whether the current document was loaded by sending a form. */
  #answersForm = false;
  /** Ids of the history entries that show the response to a form, for users who return to them. */
  readonly #formResponses = new Set<number>();
  /** Id of the current history entry. */
  #entryId = 0;

  constructor(
    private readonly sessions: PageSessions,
    address: string,
  ) {
    this.#state = firstState(address);
  }

  get state(): ViewState {
    return this.#state;
  }

  /** Address of the current document. The history is only updated a moment later. */
  get document(): string {
    return this.#document;
  }

  /** Whether reloading the page would send a form again. */
  get isFormResponse(): boolean {
    return this.#answersForm || this.#formResponses.has(this.#entryId);
  }

  /** Handles an event of the page's session. */
  async follow({ method, params }: ProtocolEvent): Promise<void> {
    const { targetId } = this.sessions.target;
    switch (method) {
      case 'Page.frameRequestedNavigation':
        if (params.frameId !== targetId || params.disposition !== 'currentTab') return;
        this.#formAddress = params.reason === 'formSubmissionPost' ? params.url : null;
        return;
      // Only enabled for the first document, because a form may be sent to a new window without any other event.
      case 'Network.requestWillBeSent':
        if (params.frameId !== targetId || params.type !== 'Document') return;
        this.#formAddress = params.request.method === 'POST' ? params.request.url : null;
        return;
      case 'Page.frameStartedLoading':
        if (params.frameId !== targetId) return;
        // The failure remains visible until another page has loaded, because the browser retries failed pages
        // automatically.
        this.#change({ loading: true });
        return;
      case 'Page.frameNavigated': {
        const { id, url, unreachableUrl } = params.frame;
        if (id !== targetId) return;
        this.#document = url;
        this.#answersForm = this.#formAddress?.replace(/#.*/s, '') === (unreachableUrl ?? url);
        this.#formAddress = null;
        return this.refresh(unreachableUrl === undefined ? { failure: null } : {});
      }
      case 'Page.navigatedWithinDocument':
        if (params.frameId === targetId) await this.refresh();
        return;
      case 'Page.frameStoppedLoading': {
        if (params.frameId !== targetId) return;
        this.sessions.tell('Network.disable');
        const failure = await this.#failure();
        if (this.isFormResponse && (await this.sessions.ask(WAS_REDIRECTED))) {
          this.#answersForm = false;
          this.#formResponses.delete(this.#entryId);
        }
        await this.refresh({ loading: false, failure });
        if (this.#answersForm) this.#formResponses.add(this.#entryId);
        return;
      }
      case 'Inspector.targetCrashed': {
        const { address } = this.#state;
        this.#change({ loading: false, failure: { address, reason: 'The page has crashed.' } });
      }
    }
  }

  async refresh(more: Partial<ViewState> = {}): Promise<void> {
    const { currentIndex, entries } = await this.sessions.send('Page.getNavigationHistory');
    const { id = 0, url = '', title = '' } = entries[currentIndex] ?? {};
    this.#entryId = id;
    this.#change({
      ...more,
      // Until a tab has loaded its first page, the address in its history is empty.
      address: url || this.#state.address,
      title,
      canGoBack: currentIndex > 0,
      canGoForward: currentIndex < entries.length - 1,
    });
  }

  /** Loads the first document of a page that the app has opened. */
  async loadFirst(): Promise<void> {
    // Another process often takes over when the document loads. It has the guest script in time only if this process
    // has received it before, which the response to any later command shows.
    await this.sessions.send('Runtime.evaluate', { expression: '' }).catch(ignored);
    void this.#loadAddress();
  }

  /** Loads the address of the tab in a page that is still empty. */
  async #loadAddress(): Promise<void> {
    const { address } = this.#state;
    await this.sessions.send('Page.navigate', { url: address }).catch(() => {
      this.#change({ loading: false, failure: { address, reason: 'This isn’t a valid address.' } });
    });
  }

  async go(steps: -1 | 1): Promise<void> {
    const { currentIndex, entries } = await this.sessions.send('Page.getNavigationHistory');
    const entry = entries[currentIndex + steps];
    if (entry) await this.sessions.send('Page.navigateToHistoryEntry', { entryId: entry.id });
  }

  async reload(): Promise<void> {
    const { currentIndex, entries } = await this.sessions.send('Page.getNavigationHistory');
    const url = entries[currentIndex]?.url;
    if (url) {
      // No event reports that the browser sends the form again.
      if (this.isFormResponse) this.#formAddress = url;
      await this.sessions.send('Page.reload');
    } else await this.#loadAddress();
  }

  async #failure(): Promise<ViewState['failure']> {
    const { frameTree } = await this.sessions.send('Page.getFrameTree');
    const { url, unreachableUrl: address } = frameTree.frame;
    this.#document = url;
    if (address === undefined) return null;
    const reason = await this.sessions.ask(READ_REASON).catch(() => null);
    return { address, reason: failureReason(String(reason ?? '')) };
  }

  #change(change: Partial<ViewState>): void {
    const before = JSON.stringify(this.#state);
    this.#state = { ...this.#state, ...change };
    if (JSON.stringify(this.#state) !== before) this.onChange.emit(this.#state);
  }
}

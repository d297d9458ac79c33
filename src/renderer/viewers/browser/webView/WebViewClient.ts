import { toast } from 'sonner';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Box, FieldToPick, Found } from '../../../../shared/guestWire';
import { type Handlers, handle } from '../../../../shared/handlers';
import { Notice, type Stop } from '../../../../shared/lifecycle';
import {
  firstState,
  type HostMessage,
  type MenuLine,
  type PageDialog,
  VIEW_CLOSED,
  VIEW_REFUSED,
  type ViewMessage,
  type ViewState,
} from '../../../../shared/webViewWire';

export interface WebViewData {
  /** Id of this view in the core, or null until the browser shows it. */
  readonly contentsId: number | null;
  readonly page: ViewState;
  readonly cursor: string;
  /** Tooltip of the element under the pointer, or an empty string. */
  readonly tooltip: string;
  /** Position of the text cursor. */
  readonly caret: Box | null;
  readonly found: Found | null;
  readonly menu: readonly MenuLine[] | null;
  readonly dialog: PageDialog | null;
  readonly field: FieldToPick | null;
  readonly isFullScreen: boolean;
  readonly hasPointer: boolean;
  /** Whether the user has filled in something. Only such pages are asked before they are closed. */
  readonly isFilled: boolean;
  /** Id of the view whose inspector is open. */
  readonly inspected: number | null;
}

export type WebViewQuery = { readonly address: string } | { readonly inspected: string };

/**
 * Time in ms after which a web page counts as not responding. On a busy computer, a page with unsaved input may
 * take more than a second to ask.
 */
const CHECK_TIMEOUT_MS = 3000;

/** Messages that are sent again on a new connection. */
const LASTING: ReadonlySet<HostMessage[0]> = new Set(['surface', 'shown', 'focus']);

/** Connects this page to a web page in the second browser, and keeps the state that the browser reports. */
export class WebViewClient {
  readonly state: StoreApi<WebViewData>;
  readonly onPicture = new Notice<[Blob]>();
  /** Emitted when the web page should get the focus. */
  readonly onKeyboard = new Notice();
  /** Emitted when this web page should come to the front. */
  readonly onFront = new Notice();
  /** Emitted when the web page has closed itself. */
  readonly onClosed = new Notice();
  /** Position of the last click in the window. Menus and lists open there. */
  pressedAt = { x: 0, y: 0 };
  readonly #lasting = new Map<string, HostMessage>();
  #socket: WebSocket | null = null;
  /** Emitted with the response of the web page to a check for unsaved input. */
  readonly #onUnsaved = new Notice<[hasInput: boolean]>();

  constructor(private readonly query: WebViewQuery) {
    this.state = createStore<WebViewData>(() => ({
      contentsId: null,
      page: firstState('address' in query ? query.address : ''),
      cursor: 'default',
      tooltip: '',
      caret: null,
      found: null,
      menu: null,
      dialog: null,
      field: null,
      isFullScreen: false,
      hasPointer: false,
      isFilled: false,
      inspected: null,
    }));
  }

  /** Opens the web page, and returns a function that closes it. */
  readonly open = (): Stop => {
    this.#connect(this.query);
    return () => {
      if (this.#socket) this.#socket.onclose = null;
      this.#socket?.close();
    };
  };

  readonly post = (...message: HostMessage): void => {
    if (LASTING.has(message[0])) this.#lasting.set(message[0], message);
    if (this.#isConnected) this.#socket?.send(JSON.stringify(message));
  };

  load(address: string): void {
    if (this.#isConnected) this.post('load', address);
    else this.#connect({ address });
  }

  /** Loads the failed address again. If a form was sent to it, the user is asked whether to send the form again. */
  retry({ address }: NonNullable<ViewState['failure']>): void {
    const isCurrent = address === this.state.getState().page.address;
    if (this.#isConnected && isCurrent) this.post('go', 'reload');
    else this.load(address);
  }

  /** Returns whether the web page has input that would be lost if it were closed. Null if it doesn't respond. */
  hasUnsavedInput(): Promise<boolean | null> {
    const { dialog, page } = this.state.getState();
    if (!this.#isConnected || page.failure) return Promise.resolve(false);
    // The page can't respond while it shows a dialog.
    if (dialog) this.answerDialog(false);
    this.post('check-unsaved');
    return new Promise((resolve) => {
      const stop = this.#onUnsaved.once((hasInput) => {
        clearTimeout(timer);
        resolve(hasInput);
      });
      const timer = setTimeout(() => {
        stop();
        resolve(null);
      }, CHECK_TIMEOUT_MS);
    });
  }

  answerDialog(accept: boolean, text = ''): void {
    const { dialog } = this.state.getState();
    this.state.setState({ dialog: null });
    if (dialog?.type !== 'resend') this.post('dialog-answer', accept, text);
    else if (accept) this.post('go', 'resend');
  }

  async paste(): Promise<void> {
    const content = await dolvaShell.readClipboard().catch(() => ({}));
    // Without content, the browser would paste what it was given last.
    if (Object.keys(content).length > 0) this.post('paste', content);
    else toast.message('Only text and pictures can be pasted into a web page.');
  }

  readonly #handlers: Handlers<ViewMessage> = {
    ready: (contentsId) => this.state.setState({ contentsId }),
    state: (page) => this.state.setState({ page }),
    cursor: (cursor, tooltip) => this.state.setState({ cursor, tooltip }),
    caret: (caret) => this.state.setState({ caret }),
    found: (found) => this.state.setState({ found }),
    menu: (menu) => this.state.setState({ menu }),
    field: (field) => this.state.setState({ field }),
    dialog: (dialog) => this.state.setState({ dialog }),
    filled: () => this.state.setState({ isFilled: true }),
    unsaved: (hasInput) => this.#onUnsaved.emit(hasInput),
    'dialog-gone': () => this.state.setState({ dialog: null }),
    notice: (text) => void toast.message(text, { id: text }),
    'full-screen': (isFullScreen) => this.state.setState({ isFullScreen }),
    'pointer-lock': (hasPointer) => this.state.setState({ hasPointer }),
    'in-front': () => this.onFront.emit(),
    inspector: (inspected) => this.state.setState({ inspected }),
    // Fails if another program has the focus by now. The system's clipboard then stays unchanged.
    clipboard: (content) => void dolvaShell.writeClipboard(content).catch(() => {}),
    'paste-wanted': () => void this.paste(),
  };

  get #isConnected(): boolean {
    return this.#socket?.readyState === WebSocket.OPEN;
  }

  #connect(query: WebViewQuery): void {
    const address = new URL('web-view', location.href);
    address.protocol = 'ws:';
    address.search = new URLSearchParams(query).toString();
    const socket = new WebSocket(address);
    this.#socket = socket;
    socket.onopen = () => {
      for (const message of this.#lasting.values()) this.post(...message);
    };
    socket.onmessage = ({ data }: MessageEvent<string | Blob>) => {
      if (data instanceof Blob) this.onPicture.emit(data);
      else handle(this.#handlers, JSON.parse(data) as ViewMessage);
    };
    socket.onclose = ({ code }) => {
      const isClosed = code === VIEW_CLOSED;
      const { page } = this.state.getState();
      const reason = isClosed ? 'This page was closed.' : 'The browser has stopped working.';
      const failure = code === VIEW_REFUSED ? null : { address: page.address, reason };
      this.state.setState({ contentsId: null, dialog: null, page: { ...page, loading: false, failure } });
      if (isClosed) this.onClosed.emit();
    };
  }
}

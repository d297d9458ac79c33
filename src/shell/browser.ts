import type { GuestClick } from '../shared/guestWire';
import type { Notice, Question } from '../shared/lifecycle';
import type { MenuEntry, ShellPage } from './shell';

/**
 * The built-in browser: web pages shown inside the app's own. They have a browser of their own without any way
 * to the app, and share one profile, whose cookies and storage outlive the app.
 */
export interface ShellBrowser {
  /** What web pages may do beyond showing themselves, by the web's own names. Everything else is refused. */
  permissions: readonly string[];
  readonly onDownload: Notice<[BrowserDownload]>;
  /** A page of the app wants to show this address, which may be empty. A refusal leaves the place blank. */
  readonly onEmbed: Notice<[address: string, question: Question]>;
  readonly onViewCreated: Notice<[WebView]>;
}

export interface BrowserDownload {
  readonly suggestedName: string;
  /** The address of the web page that started it; empty when that was only framed in another. */
  readonly startedBy: string;
  /** Saves it there without a dialog. */
  saveAs(path: string): void;
}

export interface WebView {
  /** By which the hosting page knows it, too. */
  readonly contentsId: number;
  readonly host: ShellPage;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  /** 0 shows the page at its own size. */
  zoomLevel: number;
  /**
   * The web page asked for a window of its own and got none. `askedBy` is the page's address, and empty when
   * another site that is framed in it asked.
   */
  readonly onNewWindowRefused: Notice<[address: string, askedBy: string]>;
  /** A refusal keeps the view where it is. */
  readonly onNavigate: Notice<[address: string, question: Question]>;
  /** A refusal keeps the key from the web page. */
  readonly onKeyDown: Notice<[key: KeyPress, question: Question]>;
  readonly onContextMenu: Notice<[GuestClick]>;
  goBack(): void;
  goForward(): void;
  reload(): void;
  /** At the pointer. */
  showMenu(menu: readonly MenuEntry[]): void;
  copyText(text: string): void;
  /** The image that the last menu was opened on. */
  copyImage(): void;
  /** Opens the engine's inspector for the page. */
  inspect(): void;
}

export interface KeyPress {
  /** As in a page's own key events. */
  readonly key: string;
  readonly alt: boolean;
  readonly control: boolean;
  readonly meta: boolean;
}

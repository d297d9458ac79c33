import type { Notice, Question } from '../shared/lifecycle';
import type { MenuEntry, ShellPage, StandardEdit } from './shell';

/**
 * The built-in browser: web pages shown inside the app's own. Each has an engine process without any access to
 * the app, and all share one profile, whose cookies and storage outlive the app.
 */
export interface ShellBrowser {
  /** The engine's own at first. */
  userAgent: string;
  /** Asked for whatever a web page wants beyond showing itself, such as `fullscreen`. */
  permits: (permission: string) => boolean;
  readonly onDownload: Notice<[BrowserDownload]>;
  /** A page of the app wants to show this address, which may be empty. A refusal leaves the place blank. */
  readonly onEmbed: Notice<[address: string, question: Question]>;
  readonly onViewCreated: Notice<[WebView]>;
}

export interface BrowserDownload {
  readonly suggestedName: string;
  /** The address of the web page that started it. */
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
  /** The web page asked for a window of its own and got none. */
  readonly onNewWindowRefused: Notice<[address: string]>;
  /** A refusal keeps the view where it is. */
  readonly onNavigate: Notice<[address: string, question: Question]>;
  /** A refusal keeps the key from the web page. */
  readonly onKeyDown: Notice<[key: KeyPress, question: Question]>;
  readonly onContextMenu: Notice<[WebClick]>;
  goBack(): void;
  goForward(): void;
  reload(): void;
  /** At the pointer. */
  showMenu(menu: readonly MenuEntry[]): void;
  copyText(text: string): void;
  copyImageAt(point: Pick<WebClick, 'x' | 'y'>): void;
  /** Opens the engine's inspector on what lies there. */
  inspect(point: Pick<WebClick, 'x' | 'y'>): void;
}

export interface KeyPress {
  /** As in a page's own key events. */
  readonly key: string;
  readonly alt: boolean;
  readonly control: boolean;
  readonly meta: boolean;
}

/** What lies under a click that asks for a menu. Texts are empty where there is no such thing. */
export interface WebClick {
  readonly x: number;
  readonly y: number;
  readonly link: string;
  readonly media: 'none' | 'image' | 'other';
  /** The address of the image. */
  readonly source: string;
  readonly selection: string;
  readonly isEditable: boolean;
  /** What the field or the selection allows at this moment. */
  readonly edits: readonly StandardEdit[];
}

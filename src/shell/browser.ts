import type { GuestClick } from '../shared/guestWire';
import type { Notice, Question } from '../shared/lifecycle';
import type { KeyWithCode } from '../shared/shortcutKey';
import type { MenuEntry, ShellPage } from './shell';

/**
 * Built-in browser that shows web pages inside the app's own pages. Web pages run in a separate browser
 * without any access to the app. They share one profile, whose cookies and storage are persistent.
 */
export interface ShellBrowser {
  /** Permissions that web pages have, by their names in the Permissions API. All others are denied. */
  permissions: readonly string[];
  readonly onDownload: Notice<[BrowserDownload]>;
  /** Names of the files that are being downloaded. Downloads continue without their page, and end with the app. */
  readonly downloads: readonly string[];
  /**
   * Emitted before a page of the app shows an address, which may be empty. After a refusal, nothing is shown.
   */
  readonly onEmbed: Notice<[address: string, question: Question]>;
  readonly onViewCreated: Notice<[WebView]>;
}

export interface BrowserDownload {
  readonly suggestedName: string;
  /**
   * Address of the web page that started the download. Empty if the download was started by an embedded
   * frame.
   */
  readonly startedBy: string;
  /** Saves the file at this path without asking the user. */
  saveAs(path: string): void;
}

export interface WebView {
  /** Id of the view, which the hosting page uses as well. */
  readonly contentsId: number;
  readonly host: ShellPage;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  /** Zoom level, where 0 is the original size. */
  zoomLevel: number;
  /**
   * Emitted when a web page wants to open an address apart. No window becomes visible, but the app may open a
   * tab. `askedBy` is the address of the page, or empty if a frame of another site asked.
   */
  readonly onNewWindowRefused: Notice<[address: string, askedBy: string, opened?: OpenedWindow]>;
  /** Emitted before the view loads another page. A refusal cancels the navigation. */
  readonly onNavigate: Notice<[address: string, question: Question]>;
  /** Emitted for each key press. After a refusal, the web page doesn't receive the key. */
  readonly onKeyDown: Notice<[key: KeyPress, question: Question]>;
  readonly onContextMenu: Notice<[GuestClick]>;
  goBack(): void;
  goForward(): void;
  reload(): void;
  /** Shows a menu at the pointer. */
  showMenu(menu: readonly MenuEntry[]): void;
  copyText(text: string): void;
  /** Copies the image on which the last menu was opened. */
  copyImage(): void;
  /** Opens the developer tools for the web page. */
  inspect(): void;
}

/** Invisible window that a web page has opened. The window is paused until a tab shows it. */
export interface OpenedWindow {
  /** Address of the tab that shows the window. */
  readonly tabAddress: string;
  /** Closes the window at once. The page that opened it waits until then. */
  refuse(): void;
}

export interface KeyPress extends KeyWithCode {
  readonly alt: boolean;
  readonly control: boolean;
  readonly meta: boolean;
}

import type { Box, FieldToPick, FindWay, Found } from './guestWire';

/**
 * Messages on the connection between an embedded web page and the app page that shows it. Images of the web
 * page are sent as binary messages that contain a PNG or JPEG file. All other messages are JSON arrays.
 */
export type HostMessage =
  | readonly ['load', address: string]
  /** Asks whether the web page has unsaved input. The response is `unsaved`. */
  | readonly ['check-unsaved']
  /** `reload` opens a `resend` dialog if it would send a form again, and `resend` sends it. */
  | readonly ['go', where: 'back' | 'forward' | 'reload' | 'resend' | 'stop']
  /** The local file that the page shows has changed. */
  | readonly ['file-changed']
  | readonly ['surface', Surface]
  | readonly ['shown', isShown: boolean]
  | readonly ['focus', hasFocus: boolean]
  /** The app page has drawn the last image, and is ready for the next one. */
  | readonly ['drawn']
  | readonly ['pointer', PointerInput]
  | readonly ['wheel', WheelInput]
  | readonly ['key', KeyInput]
  /** Text that an input method has composed so far. The final text follows as `write`. */
  | readonly ['compose', text: string]
  | readonly ['write', text: string]
  | readonly ['paste', ClipboardContent]
  | readonly ['drop', DropInput]
  | readonly ['find', text: string, way: FindWay]
  | readonly ['chosen', line: number]
  | readonly ['dialog-answer', accept: boolean, text: string]
  | readonly ['picked', value: string]
  /** The user ended the full screen mode or the pointer lock of the web page. */
  | readonly ['leave', what: 'full-screen' | 'pointer-lock'];

export type ViewMessage =
  | readonly ['ready', contentsId: number]
  | readonly ['state', ViewState]
  | readonly ['cursor', cursor: string, tooltip: string]
  | readonly ['caret', Box]
  | readonly ['found', Found]
  | readonly ['menu', lines: readonly MenuLine[]]
  | readonly ['field', FieldToPick]
  | readonly ['dialog', PageDialog]
  | readonly ['dialog-gone']
  /** The user has filled in something. */
  | readonly ['filled']
  | readonly ['unsaved', hasInput: boolean]
  /** Text for the user about something that the web page couldn't do. */
  | readonly ['notice', text: string]
  | readonly ['clipboard', ClipboardContent]
  /** Asks the app page to paste the contents of the system's clipboard. */
  | readonly ['paste-wanted']
  | readonly ['full-screen', isFull: boolean]
  | readonly ['pointer-lock', isLocked: boolean]
  /**
   * This web page should come to the front. It shows the page of a link that the user has clicked in another tab,
   * or has opened a window that was in front and has closed itself.
   */
  | readonly ['in-front']
  /** The engine's inspector for this web page, which is an embedded page as well. */
  | readonly ['inspector', contentsId: number];

/** Code with which the connection is closed if the app doesn't allow the address. */
export const VIEW_REFUSED = 4403;
/** Code with which the connection is closed after the web page has closed itself. */
export const VIEW_CLOSED = 4410;

export interface ViewState {
  readonly address: string;
  readonly title: string;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  readonly failure: { readonly address: string; readonly reason: string } | null;
}

export function firstState(address: string): ViewState {
  return { address, title: '', loading: true, canGoBack: false, canGoForward: false, failure: null };
}

/**
 * Size of the area that shows the web page, in CSS pixels. `scale` is the number of device pixels for each of
 * them.
 */
export interface Surface {
  readonly width: number;
  readonly height: number;
  readonly scale: number;
  readonly isDark: boolean;
}

/** Pressed modifier keys as a bit mask: 1 Alt, 2 Control, 4 Command or Windows, 8 Shift. */
export type Modifiers = number;

export interface PointerInput {
  readonly type: 'mousePressed' | 'mouseReleased' | 'mouseMoved';
  readonly x: number;
  readonly y: number;
  readonly button: 'none' | 'left' | 'middle' | 'right';
  readonly buttons: number;
  readonly clickCount: number;
  readonly modifiers: Modifiers;
}

export interface WheelInput {
  readonly x: number;
  readonly y: number;
  readonly deltaX: number;
  readonly deltaY: number;
  readonly modifiers: Modifiers;
}

/** Files that the user drops on the web page. */
export interface DropInput {
  readonly x: number;
  readonly y: number;
  readonly paths: readonly string[];
  readonly modifiers: Modifiers;
}

export interface KeyInput {
  readonly type: 'keyDown' | 'keyUp';
  /** The same values as in the DOM's keyboard events. */
  readonly key: string;
  readonly code: string;
  readonly keyCode: number;
  readonly location: number;
  readonly isRepeat: boolean;
  readonly modifiers: Modifiers;
  /** Text that the key types; empty if it types nothing. */
  readonly text: string;
}

export interface ClipboardContent {
  readonly text?: string;
  readonly html?: string;
  /** Image as a `data:` URL. */
  readonly image?: string;
}

/** A menu item, or null for a separator. */
export type MenuLine = { readonly label: string; readonly isEnabled: boolean } | null;

export interface PageDialog {
  /** All but `resend` are dialogs of the web page, which waits for the answer. */
  readonly type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' | 'resend';
  readonly message: string;
  readonly defaultText: string;
  /** Address of the page that opened the dialog. */
  readonly address: string;
}

export interface DownloadNotice {
  readonly id: string;
  readonly name: string;
  readonly state: 'running' | 'saved' | 'failed';
  /** Progress from 0 to 100; null while the size isn't known. */
  readonly percent: number | null;
  /** Path at which the file is saved. */
  readonly path: string | null;
}

import type { Box, FieldToPick, FindWay, Found } from './guestWire';

/**
 * What passes over the connection that each embedded web page has with the page of the app that shows it.
 * Pictures of the web page come as binary messages, PNG or JPEG files as they are; the rest as JSON arrays.
 */
export type HostMessage =
  | readonly ['load', address: string]
  | readonly ['go', where: 'back' | 'forward' | 'reload' | 'stop']
  | readonly ['surface', Surface]
  | readonly ['shown', isShown: boolean]
  | readonly ['focus', hasFocus: boolean]
  /** The next picture may come. */
  | readonly ['drawn']
  | readonly ['pointer', PointerInput]
  | readonly ['wheel', WheelInput]
  | readonly ['key', KeyInput]
  /** What an input method has composed so far, and what it made of it in the end. */
  | readonly ['compose', text: string]
  | readonly ['write', text: string]
  | readonly ['paste', ClipboardContent]
  | readonly ['find', text: string, way: FindWay]
  | readonly ['chosen', line: number]
  | readonly ['dialog-answer', accept: boolean, text: string]
  | readonly ['picked', value: string]
  /** The user no longer lets the page have it. */
  | readonly ['leave', what: 'full-screen' | 'pointer-lock'];

export type ViewMessage =
  | readonly ['ready', contentsId: number]
  | readonly ['state', ViewState]
  | readonly ['cursor', cursor: string]
  | readonly ['caret', Box]
  | readonly ['found', Found]
  | readonly ['menu', lines: readonly MenuLine[]]
  | readonly ['field', FieldToPick]
  | readonly ['dialog', PageDialog]
  | readonly ['dialog-gone']
  | readonly ['clipboard', ClipboardContent]
  /** The page shall paste what the system's clipboard holds. */
  | readonly ['paste-wanted']
  | readonly ['full-screen', isFull: boolean]
  | readonly ['pointer-lock', isLocked: boolean]
  | readonly ['download', DownloadNotice]
  /** The engine's inspector for this page is an embedded page, too. */
  | readonly ['inspector', contentsId: number];

/** The connection's closing code when the app doesn't show the address at all. */
export const VIEW_REFUSED = 4403;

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

/** Where the web page is shown: in points, with the device's pixels for each. */
export interface Surface {
  readonly width: number;
  readonly height: number;
  readonly scale: number;
  readonly isDark: boolean;
}

/** Which keys are held: 1 Alt, 2 Control, 4 Command or Windows, 8 Shift. */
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

export interface KeyInput {
  readonly type: 'keyDown' | 'keyUp';
  /** As in a page's own key events. */
  readonly key: string;
  readonly code: string;
  readonly keyCode: number;
  readonly location: number;
  readonly isRepeat: boolean;
  readonly modifiers: Modifiers;
  /** What the key writes; empty for one that writes nothing. */
  readonly text: string;
}

export interface ClipboardContent {
  readonly text?: string;
  readonly html?: string;
  /** A picture as a `data:` address. */
  readonly image?: string;
}

/** Null is a line between sections. */
export type MenuLine = { readonly label: string; readonly isEnabled: boolean } | null;

export interface PageDialog {
  readonly type: 'alert' | 'confirm' | 'prompt' | 'beforeunload';
  readonly message: string;
  readonly defaultText: string;
  /** Whose dialog it is. */
  readonly address: string;
}

export interface DownloadNotice {
  readonly id: string;
  readonly name: string;
  readonly state: 'running' | 'saved' | 'failed' | 'cancelled';
  /** From 0 to 100; null while the size is unknown. */
  readonly percent: number | null;
  /** Where it is saved. */
  readonly path: string | null;
}

/**
 * Messages from the guest script to the shell. The script runs next to each embedded web page, in an isolated
 * JavaScript world. Most of the content comes from the web page, so none of it can be trusted.
 */
export type GuestMessage =
  /** CSS cursor and tooltip of the element under the pointer. */
  | readonly ['cursor', cursor: string, tooltip: string]
  | readonly ['menu', GuestClick]
  /** A field for which browsers open a list or picker of their own. */
  | readonly ['field', FieldToPick]
  /** The user has filled in something, for the first time since this frame was loaded. */
  | readonly ['filled']
  /** Position of the text cursor, where an input method shows its candidates. */
  | readonly ['caret', Box]
  /** The user clicked on something that opens in a new tab. */
  | readonly ['window', address: string]
  | readonly ['full-screen', isFull: boolean]
  | readonly ['pointer-lock', isLocked: boolean]
  /** The page wants to print itself. */
  | readonly ['print']
  /** The user dropped files on a part of the page that doesn't accept any. */
  | readonly ['drop-refused']
  /** The page tried to start another program. */
  | readonly ['program-blocked']
  /** The page wanted to sign the user in with a passkey. */
  | readonly ['passkey-refused']
  /** A part of the page needs a name and a password. */
  | readonly ['password-refused']
  /** The page wanted to share the user's screen. */
  | readonly ['screen-refused']
  /** The browser refuses to send a form because of this field. */
  | readonly ['invalid', field: string, reason: string]
  /** The title of the page has changed. */
  | readonly ['titled'];

export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/**
 * What was under the pointer when the user opened a context menu. Strings are empty if there is no link,
 * image or selection.
 */
export interface GuestClick {
  readonly link: string;
  readonly media: 'none' | 'image' | 'other';
  /** URL of the image. */
  readonly source: string;
  readonly selection: string;
  readonly isEditable: boolean;
  /** Edit commands that the field or the selection currently allows. */
  readonly edits: readonly EditCommand[];
}

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'select-all';

export interface FieldToPick {
  /**
   * Area of the field relative to the point that was clicked, because a frame doesn't know its position in
   * the page.
   */
  readonly around: Box;
  /** `select`, or the type of an input, such as `date`. */
  readonly type: string;
  readonly value: string;
  /** Options of a select, in their order; empty for other fields. */
  readonly choices: readonly FieldChoice[];
  /** Attributes that restrict the value, such as `min` and `step`. */
  readonly limits: Readonly<Record<string, string>>;
}

export interface FieldChoice {
  readonly label: string;
  readonly disabled: boolean;
  /** Heading of the option's group; empty if it isn't in a group. */
  readonly group: string;
}

/**
 * Names of the isolated world and of the binding through which the shell and the guest script communicate.
 */
export const GUEST_WORLD = 'dolva';
export const GUEST_BINDING = 'dolvaGuest';

/** Functions that the shell calls in the guest's world, under the global name `guest`. */
export interface GuestApi {
  /**
   * Must be called after a script has started to write a new document, as print views do. This removes all
   * listeners of the window.
   */
  revive(): void;
  /** Highlights all matches of a text in this frame. An empty text ends the search. */
  search(text: string): FrameMatches;
  /** Highlights one of the matches as the active one and scrolls to it. Null if it is in another frame. */
  activate(index: number | null): void;
  /**
   * Sets the value of the field that was clicked last. For a select, the value is the index of the option.
   */
  pick(value: string): void;
  /** Whether the user has filled in something in this frame since it was loaded. */
  isFilled(): boolean;
  /** Whether this frame would make a browser ask the user before the page is closed. */
  hasUnsavedInput(): boolean;
  /** Ends a request to print, whether or not the page was printed. */
  printed(): void;
  focus(hasFocus: boolean): void;
  /**
   * Returns the element on which the context menu was last opened, for callers that can hold a reference to
   * it.
   */
  clicked(): unknown;
}

export type FindWay = 'anew' | 'next' | 'previous';

export interface FrameMatches {
  readonly count: number;
  /** Index of the first match below the top of the visible area. */
  readonly firstVisible: number;
}

export interface Found {
  readonly active: number;
  readonly count: number;
}

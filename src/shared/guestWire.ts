/**
 * What the guest script, which runs beside every embedded web page in a world of its own, has to tell the
 * shell. Most of it comes from the page, so nothing of it may be trusted.
 */
export type GuestMessage =
  /** As in a style sheet. */
  | readonly ['cursor', cursor: string]
  | readonly ['menu', GuestClick]
  /** A field that a browser fills by a list or a picker of its own. */
  | readonly ['field', FieldToPick]
  /** Where text is being written, for the candidates of an input method. */
  | readonly ['caret', Box]
  /** A click that asks for a tab of its own. */
  | readonly ['window', address: string]
  | readonly ['full-screen', isFull: boolean]
  | readonly ['pointer-lock', isLocked: boolean]
  /** The page has another title. */
  | readonly ['titled'];

export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** What lies under a click that asks for a menu. Texts are empty where there is no such thing. */
export interface GuestClick {
  readonly link: string;
  readonly media: 'none' | 'image' | 'other';
  /** The address of the image. */
  readonly source: string;
  readonly selection: string;
  readonly isEditable: boolean;
  /** What the field or the selection allows at this moment. */
  readonly edits: readonly EditCommand[];
}

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'select-all';

export interface FieldToPick {
  /** The field around the point that was clicked; a frame doesn't know where it lies in the page. */
  readonly around: Box;
  /** `select`, or the type of an input such as `date`. */
  readonly type: string;
  readonly value: string;
  /** Those of a select, in order. */
  readonly choices: readonly FieldChoice[];
  /** Such as `min` and `step`. */
  readonly limits: Readonly<Record<string, string>>;
}

export interface FieldChoice {
  readonly label: string;
  readonly disabled: boolean;
  /** The heading under which it stands; empty without one. */
  readonly group: string;
}

/** The names by which the shell and the guest script find each other in the web page. */
export const GUEST_WORLD = 'dolva';
export const GUEST_BINDING = 'dolvaGuest';

/** What the shell calls in the guest's world, under the global name `guest`. */
export interface GuestApi {
  /** Marks every place with this text, and answers which of how many is the active one. */
  find(text: string, way: FindWay): Found;
  /** The field's new value: for a select the index of its choice. */
  pick(value: string): void;
  focus(hasFocus: boolean): void;
  /** The element that the last menu was opened on, for whoever can refer to it. */
  clicked(): unknown;
}

export type FindWay = 'anew' | 'next' | 'previous';

export interface Found {
  readonly active: number;
  readonly count: number;
}

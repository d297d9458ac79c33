import type { FileFilter } from './records/files';
import type { ClipboardContent } from './webViewWire';

/** Error message of requests whose response was lost. The core may still have carried them out. */
export const CONNECTION_LOST = 'The connection to Dolva was lost.';

/**
 * Messages on the WebSocket between a page and the shell. Each is a JSON array that starts with the name of
 * the message. Byte arrays are sent over HTTP, and a `ByteTicket` takes their place in the message.
 */
export type PageMessage =
  | readonly ['request', id: number, channel: string, args: readonly unknown[]]
  | readonly ['send', channel: string, args: readonly unknown[]]
  | readonly ['surface-request', id: number, call: SurfaceCall]
  | readonly ['dialog-answer', dialogId: number, paths: readonly string[]]
  | readonly ['window', change: WindowChange]
  | readonly ['surroundings', Surroundings]
  /** The user pressed the shortcut of a menu item, and nothing in the page handled it. */
  | readonly ['accelerator', accelerator: string]
  /** The page blocked a navigation. The core decides what to do with the address. */
  | readonly ['leave-refused', address: string]
  | readonly ['new-window-refused', address: string];

export type ShellMessage =
  /**
   * First message on each connection. It proves that the other side is the shell: its secret matches the one
   * in the page's HTML.
   */
  | readonly ['here', proof: string]
  | readonly ['answer', id: number, value?: unknown]
  | readonly ['failure', id: number, message: string]
  | readonly ['push', channel: string, args: readonly unknown[]]
  | readonly ['dialog', request: DialogRequest]
  | readonly ['dialog-gone', dialogId: number]
  | readonly ['accelerators', accelerators: readonly string[]];

/**
 * Changes of the window that only the page can detect. `bounds` means that its position, size or state may
 * have changed.
 */
export type WindowChange = 'focus' | 'bounds' | 'ready';

/** Environment of a page: the screen in CSS pixels, and the colour scheme that the system prefers. */
export interface Surroundings {
  readonly screen: {
    readonly width: number;
    readonly height: number;
    readonly workX: number;
    readonly workY: number;
    readonly workWidth: number;
    readonly workHeight: number;
    readonly scale: number;
  };
  readonly prefersDark: boolean;
}

/** Placeholder for a byte array in a message. */
export interface ByteTicket {
  readonly $bytes: string;
}

export function isByteTicket(value: unknown): value is ByteTicket {
  return typeof value === 'object' && value !== null && typeof (value as ByteTicket).$bytes === 'string';
}

/** A file dialog. The page draws it where no dialog of the system is available to pages. */
export interface DialogRequest {
  readonly id: number;
  readonly kind: 'open' | 'save';
  readonly title: string;
  readonly message?: string;
  readonly confirmLabel: string;
  readonly nameLabel?: string;
  /** Folder that is shown first. */
  readonly folder: string;
  readonly name?: string;
  readonly files: boolean;
  readonly folders: boolean;
  readonly several: boolean;
  readonly createFolder: boolean;
  readonly filters: readonly FileFilter[];
}

/** Global variable in which a page offers files to the shell. */
export const HANDED_FILES = 'dolvaHandedFiles';

/**
 * How many details of files a folder listing contains. "names" leaves out the sizes, which take seconds for
 * 100,000 files. "some" contains only a few names, enough to recognise the folder.
 */
export type ListedFiles = 'all' | 'names' | 'some';

export type SurfaceCall =
  | { readonly call: 'list-folder'; readonly path: string; readonly files: ListedFiles }
  | { readonly call: 'make-folder'; readonly parent: string; readonly name: string }
  | { readonly call: 'places' }
  /** Returns the paths of the files that the page offers in `HANDED_FILES`. */
  | { readonly call: 'file-paths'; readonly count: number };

export interface FolderItem {
  readonly name: string;
  readonly path: string;
  readonly kind: 'file' | 'folder';
  /** Null if the sizes weren't requested. */
  readonly size: number | null;
  /** 0 if the time isn't known. */
  readonly mtimeMs: number;
}

export interface FolderView {
  readonly path: string;
  readonly parent: string | null;
  readonly items: readonly FolderItem[];
  /** Number of files that aren't included in `items`. */
  readonly unlisted: number;
}

export interface Place {
  readonly name: string;
  readonly path: string;
  readonly kind: 'home' | 'documents' | 'desktop' | 'downloads' | 'computer';
}

/** Functions of the shell for its own parts of the page, available under the global name `dolvaShell`. */
export interface DolvaShellApi {
  /** Whether the system or the page itself draws the window's frame. */
  readonly frame: 'system' | 'page';
  onDialog(listener: (request: DialogRequest) => void): () => void;
  onDialogGone(listener: (dialogId: number) => void): () => void;
  /** Sends the result of a dialog. An empty list cancels it. */
  answerDialog(dialogId: number, paths: readonly string[]): void;
  listFolder(path: string, files: ListedFiles): Promise<FolderView>;
  makeFolder(parent: string, name: string): Promise<FolderView>;
  places(): Promise<readonly Place[]>;
  /** Whether web pages can be embedded in this page; see `webViewWire.ts`. */
  readonly embedsPages: boolean;
  /**
   * Whether a key event belongs to the app's menu. Its type is `object`, because shared code doesn't include
   * the DOM's types.
   */
  isMenuKey(event: object): boolean;
  readClipboard(): Promise<ClipboardContent>;
  writeClipboard(content: ClipboardContent): Promise<void>;
}

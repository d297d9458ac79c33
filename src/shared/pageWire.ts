import type { FileFilter } from './records/files';
import type { ClipboardContent } from './webViewWire';

/** Why a request was given up whose answer got lost. The core may have done what it asked for. */
export const CONNECTION_LOST = 'The connection to Dolva was lost.';

/**
 * What passes over the one WebSocket between a page and the shell. Each message is a JSON array whose
 * first element names it; byte arrays stand as `ByteTicket`s and travel over HTTP.
 */
export type PageMessage =
  | readonly ['request', id: number, channel: string, args: readonly unknown[]]
  | readonly ['send', channel: string, args: readonly unknown[]]
  | readonly ['surface-request', id: number, call: SurfaceCall]
  | readonly ['dialog-answer', dialogId: number, paths: readonly string[]]
  | readonly ['window', change: WindowChange]
  | readonly ['surroundings', Surroundings]
  /** The keys of a menu item were pressed, and nothing in the page took them. */
  | readonly ['accelerator', accelerator: string]
  /** The page stays; the core decides what becomes of the address. */
  | readonly ['leave-refused', address: string]
  | readonly ['new-window-refused', address: string];

export type ShellMessage =
  /** The first on every connection, with what the page's document said that it would be. */
  | readonly ['here', proof: string]
  | readonly ['answer', id: number, value?: unknown]
  | readonly ['failure', id: number, message: string]
  | readonly ['push', channel: string, args: readonly unknown[]]
  | readonly ['dialog', request: DialogRequest]
  | readonly ['dialog-gone', dialogId: number]
  | readonly ['accelerators', accelerators: readonly string[]];

/** What only the page can notice of its window. `bounds`: its place, size or state may be another. */
export type WindowChange = 'focus' | 'bounds' | 'ready';

/** What a page sees around it: the screen in points, and what the user's system prefers. */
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

/** Stands for a byte array inside a message. */
export interface ByteTicket {
  readonly $bytes: string;
}

export function isByteTicket(value: unknown): value is ByteTicket {
  return typeof value === 'object' && value !== null && typeof (value as ByteTicket).$bytes === 'string';
}

/** The system's file dialogs, drawn by the page where the system offers none that a page could open. */
export interface DialogRequest {
  readonly id: number;
  readonly kind: 'open' | 'save';
  readonly title: string;
  readonly message?: string;
  readonly confirmLabel: string;
  readonly nameLabel?: string;
  /** The folder to begin in. */
  readonly folder: string;
  readonly name?: string;
  readonly files: boolean;
  readonly folders: boolean;
  readonly several: boolean;
  readonly createFolder: boolean;
  readonly filters: readonly FileFilter[];
}

/** The global name by which a page holds files out, for the shell to look at. */
export const HANDED_FILES = 'dolvaHandedFiles';

/**
 * What a listing tells of the files: all, their names alone, as asking for the sizes of 100,000 takes seconds, or some
 * of the names, by which people tell one folder from another.
 */
export type ListedFiles = 'all' | 'names' | 'some';

export type SurfaceCall =
  | { readonly call: 'list-folder'; readonly path: string; readonly files: ListedFiles }
  | { readonly call: 'make-folder'; readonly parent: string; readonly name: string }
  | { readonly call: 'places' }
  /** Where the files lie that the page holds out as `HANDED_FILES`. */
  | { readonly call: 'file-paths'; readonly count: number };

export interface FolderItem {
  readonly name: string;
  readonly path: string;
  readonly kind: 'file' | 'folder';
  /** Null where nobody asked about files. */
  readonly size: number | null;
  /** 0 where it is not known. */
  readonly mtimeMs: number;
}

export interface FolderView {
  readonly path: string;
  readonly parent: string | null;
  readonly items: readonly FolderItem[];
  /** How many files there are beside those. */
  readonly unlisted: number;
}

export interface Place {
  readonly name: string;
  readonly path: string;
  readonly kind: 'home' | 'documents' | 'desktop' | 'downloads' | 'computer';
}

/** The page's side of the shell's own surfaces, under the global name `dolvaShell`. */
export interface DolvaShellApi {
  /** Who draws the window's frame: the system, or the page itself. */
  readonly frame: 'system' | 'page';
  onDialog(listener: (request: DialogRequest) => void): () => void;
  onDialogGone(listener: (dialogId: number) => void): () => void;
  /** An empty list cancels the dialog. */
  answerDialog(dialogId: number, paths: readonly string[]): void;
  listFolder(path: string, files: ListedFiles): Promise<FolderView>;
  makeFolder(parent: string, name: string): Promise<FolderView>;
  places(): Promise<readonly Place[]>;
  /** Whether web pages can be shown inside this one; see `webViewWire.ts`. */
  readonly embedsPages: boolean;
  /** Whether a key event, which shared code can't name, belongs to the app's menu. */
  isMenuKey(event: object): boolean;
  readClipboard(): Promise<ClipboardContent>;
  writeClipboard(content: ClipboardContent): Promise<void>;
}

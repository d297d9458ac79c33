import type { ChannelArguments, PushKey } from '../shared/dolvaApi';
import type { EditCommand } from '../shared/guestWire';
import type { Notice, Question } from '../shared/lifecycle';
import type { Theme } from '../shared/records/app';
import type { FileFilter } from '../shared/records/files';
import type { ShellBrowser } from './browser';

/**
 * Interface between the core and the desktop. Only this folder contains the implementation; the rest of the
 * core uses these interfaces, and its tests use `ScriptedShell`.
 */
export interface DesktopShell {
  readonly app: ShellApp;
  readonly windows: ShellWindows;
  readonly theme: ShellTheme;
  readonly displays: ShellDisplays;
  readonly dialogs: ShellDialogs;
  readonly system: ShellSystem;
  readonly capture: ShellCapture;
  /** Null if this shell can't show web pages inside the app's own pages. */
  readonly browser: ShellBrowser | null;
  /** Null if the build has no release feed. */
  readonly loadUpdates: (() => Promise<ShellUpdates>) | null;
  setMenu(menu: readonly MenuEntry[]): void;
  /** Sets the receiver of all requests and messages from pages. */
  receive(receiver: PageReceiver): void;
}

export interface ShellApp {
  readonly version: string;
  readonly runtimeVersion: string;
  readonly packaged: boolean;
  readonly folders: {
    readonly userData: string;
    readonly home: string;
    readonly desktop: string;
    readonly documents: string;
    readonly downloads: string;
    readonly resources: string;
  };
  /** Whether the app has an icon in the macOS Dock, with which users can reopen it when no window is open. */
  readonly standsInDock: boolean;
  readonly ready: Promise<void>;
  /** Emitted when the app was started again while this instance is running. */
  readonly onSecondStart: Notice;
  /** Emitted when the user returns to the app, for example by a click on its Dock icon. */
  readonly onActivate: Notice;
  readonly onAllWindowsClosed: Notice;
  /** Emitted at each attempt to quit. A refusal keeps the app running. */
  readonly onBeforeQuit: Notice<[Question]>;
  setName(name: string): void;
  /** Sets the id by which Windows groups the app's windows in the taskbar. */
  setWindowsModelId(id: string): void;
  /** Returns false if another instance of the app is running. */
  takeSingleInstanceLock(): Promise<boolean>;
  setDockIcon(pngPath: string): void;
  setAboutPanel(panel: { readonly name: string; readonly version: string; readonly iconPath: string }): void;
  quit(): void;
}

export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface MainWindowOptions {
  /** Position and size. Without a position, the window is centred. */
  readonly bounds: Partial<Rectangle> & Pick<Rectangle, 'width' | 'height'>;
  readonly minWidth: number;
  readonly minHeight: number;
  readonly background: string;
  readonly title: string;
  /** Null for the default icon of the system. */
  readonly iconPath: string | null;
  readonly frame: 'none' | { readonly inset: { readonly x: number; readonly y: number } };
}

export interface ShellWindows {
  /** Id of the process that owns the windows, or null if unknown. */
  readonly processId: number | null;
  createMain(options: MainWindowOptions): ShellWindow;
  /**
   * Creates a transparent window that ignores clicks. It stays above all other windows on all workspaces,
   * never gets the focus, not even by `show`, and isn't throttled in the background. Returns null on systems
   * without such windows.
   */
  createOverlay(bounds: Rectangle): ShellWindow | null;
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

export interface ShellWindow {
  readonly id: number;
  readonly page: ShellPage;
  readonly destroyed: boolean;
  readonly state: WindowState;
  readonly bounds: Rectangle;
  readonly onReadyToShow: Notice;
  readonly onFocus: Notice;
  /**
   * Emitted before the window is closed by the user or by `close`, but not by `destroy`. A refusal keeps it
   * open.
   */
  readonly onClose: Notice<[Question]>;
  readonly onClosed: Notice;
  readonly onStateChanged: Notice<[state: WindowState, before: WindowState]>;
  show(): void;
  focus(): void;
  minimize(): void;
  maximize(): void;
  restore(): void;
  close(): void;
  destroy(): void;
  setBounds(bounds: Rectangle): void;
  setBackground(colour: string): void;
}

export interface ShellPage {
  readonly id: number;
  readonly destroyed: boolean;
  /**
   * Number of bytes that the page hasn't received yet. Senders of large amounts of data should wait while it
   * is high.
   */
  readonly backlog: number;
  readonly onLoaded: Notice;
  readonly onDestroyed: Notice;
  /** Emitted when the process of the page has crashed. The window stays open, and the user may reload it. */
  readonly onCrashed: Notice;
  /** Emitted when a link or script tried to load another page in this window. This is never allowed. */
  readonly onLeaveRefused: Notice<[address: string]>;
  /** Emitted when the page tried to open a window. This is never allowed. */
  readonly onNewWindowRefused: Notice<[address: string]>;
  load(page: 'workbench' | 'overlay', query?: Readonly<Record<string, string>>): void;
  /** Sends a message to the page. Does nothing if the page was closed. */
  push<Key extends PushKey>(channel: Key, ...args: ChannelArguments<Key>): void;
}

export interface PageReceiver {
  /** Handles a request. Errors reject the promise in the page. */
  request(sender: ShellPage, channel: string, args: readonly unknown[]): Promise<unknown>;
  send(sender: ShellPage, channel: string, args: readonly unknown[]): void;
}

export interface ShellTheme {
  /** Theme that the app requests from the system. `system` follows the user's choice. */
  source: Theme;
  /** Whether the system currently prefers a dark theme, regardless of `source`. */
  readonly prefersDark: boolean;
  readonly onChanged: Notice;
}

export interface Display {
  readonly id: string;
  readonly bounds: Rectangle;
  readonly workArea: Rectangle;
  readonly scale: number;
}

export interface ShellDisplays {
  readonly primary: Display;
  /** Bounds of all displays. */
  readonly areas: readonly Rectangle[];
  /** Position of the pointer in the same units as `areas`, or null if unknown. */
  readonly pointer: { readonly x: number; readonly y: number } | null;
  /** Emitted when a display was added, removed or changed. */
  readonly onChanged: Notice;
  matching(area: Rectangle): Display;
  /** Converts pixels to points. Windows reports some positions in pixels, and everything else uses points. */
  pointsOf(pixels: { readonly x: number; readonly y: number }): { readonly x: number; readonly y: number };
}

export interface OpenDialog {
  readonly title?: string;
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
  readonly files: boolean;
  readonly folders: boolean;
  readonly several: boolean;
  readonly createFolder: boolean;
}

export interface SaveDialog {
  readonly title: string;
  readonly message?: string;
  readonly nameLabel?: string;
  readonly confirmLabel: string;
  readonly defaultPath: string;
  readonly filters?: readonly FileFilter[];
}

export interface ShellDialogs {
  /** Returns the chosen paths, or an empty array if the user cancels. */
  open(window: ShellWindow | null, dialog: OpenDialog): Promise<readonly string[]>;
  /** Returns the chosen path, or null if the user cancels. */
  save(window: ShellWindow | null, dialog: SaveDialog): Promise<string | null>;
}

export interface ShellSystem {
  /** Opens a file in its default program. Returns an empty string, or the reason for a failure. */
  openPath(path: string): Promise<string>;
  openAddress(address: string): Promise<void>;
  /** Shows a file in the system's file manager. Rejects with the reason if this fails. */
  showInFolder(path: string): Promise<void>;
  /** Returns null for each moved path, or the reason for a failure. Never deletes anything permanently. */
  moveToTrash(paths: readonly string[]): Promise<readonly (string | null)[]>;
}

export interface CaptureSource {
  readonly id: string;
  readonly name: string;
  readonly thumbnail: Picture;
}

/** Image with four bytes per pixel: red, green, blue and alpha. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  readonly pixels: Uint8Array;
}

export interface ShellCapture {
  /**
   * Returns images of all programs' windows, scaled down to fit into `size`. Returns an empty array if this
   * is not supported.
   */
  windows(size: { readonly width: number; readonly height: number }): Promise<readonly CaptureSource[]>;
}

/** Downloads new versions automatically, and installs them at the latest when the app quits. */
export interface ShellUpdates {
  readonly onNotice: Notice<[UpdateNotice]>;
  /**
   * Checks for a new version. After a failure, automatic checks are paused for a while, but users can always
   * check again.
   */
  check(isUserAsking: boolean): Promise<void>;
  /** Installs the update without asking and restarts the app. */
  quitAndInstall(): void;
}

export type UpdateNotice =
  | { readonly kind: 'checking' }
  | { readonly kind: 'available'; readonly version: string }
  | { readonly kind: 'none' }
  | { readonly kind: 'progress'; readonly percent: number }
  | { readonly kind: 'downloaded'; readonly version: string }
  | { readonly kind: 'error'; readonly message: string };

export type StandardMenu = 'about' | 'services' | 'hide' | 'hide-others' | 'show-all' | 'quit' | 'close';
export type StandardEdit = EditCommand;

export type MenuEntry =
  | { readonly kind: 'separator' }
  | { readonly kind: 'standard'; readonly role: StandardMenu }
  | { readonly kind: 'edit'; readonly role: StandardEdit; readonly enabled: boolean }
  | {
      readonly kind: 'item';
      readonly label: string;
      /** Keyboard shortcut. `CmdOrCtrl` stands for Command on macOS and for Ctrl on other platforms. */
      readonly accelerator?: string;
      /** Defaults to true. */
      readonly enabled?: boolean;
      readonly run: () => void;
    }
  | { readonly kind: 'menu'; readonly label: string; readonly entries: readonly MenuEntry[] }
  /** Standard menu whose entries the shell defines. */
  | { readonly kind: 'standard-menu'; readonly menu: 'edit' | 'view' | 'window' | 'help' };

import type { ChannelArguments, PushKey } from '../shared/dolvaApi';
import type { EditCommand } from '../shared/guestWire';
import type { Notice, Question } from '../shared/lifecycle';
import type { Theme } from '../shared/records/app';
import type { FileFilter } from '../shared/records/files';
import type { ShellBrowser } from './browser';

/**
 * Everything that the core needs of the desktop. Only this folder knows how windows are made; the rest of
 * the core is written against these interfaces, and its tests run on `ScriptedShell`.
 */
export interface DesktopShell {
  readonly app: ShellApp;
  readonly windows: ShellWindows;
  readonly theme: ShellTheme;
  readonly displays: ShellDisplays;
  readonly dialogs: ShellDialogs;
  readonly system: ShellSystem;
  readonly capture: ShellCapture;
  /** Null where this shell can't show web pages inside the app's own. */
  readonly browser: ShellBrowser | null;
  /** Null where the build has no release feed. */
  readonly loadUpdates: (() => Promise<ShellUpdates>) | null;
  setMenu(menu: readonly MenuEntry[]): void;
  /** The one receiver of everything that pages ask and send. */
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
  /** Whether the Dock of macOS holds an icon that brings the app back without any window. */
  readonly standsInDock: boolean;
  readonly ready: Promise<void>;
  /** Another start of the app found this one running. */
  readonly onSecondStart: Notice;
  /** The user came back to the app, as by a click on its dock icon. */
  readonly onActivate: Notice;
  readonly onAllWindowsClosed: Notice;
  /** Asked at every attempt to quit; a refusal keeps the app running. */
  readonly onBeforeQuit: Notice<[Question]>;
  setName(name: string): void;
  /** How Windows groups the app's windows. */
  setWindowsModelId(id: string): void;
  /** False when another instance of the app holds it. */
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
  /** Without a position the shell centres the window. */
  readonly bounds: Partial<Rectangle> & Pick<Rectangle, 'width' | 'height'>;
  readonly minWidth: number;
  readonly minHeight: number;
  readonly background: string;
  readonly title: string;
  /** Null leaves the icon to the system. */
  readonly iconPath: string | null;
  readonly frame: 'none' | { readonly inset: { readonly x: number; readonly y: number } };
}

export interface ShellWindows {
  /** To which process the system counts the windows; null while there is none that we know. */
  readonly processId: number | null;
  createMain(options: MainWindowOptions): ShellWindow;
  /**
   * Transparent, click-through, above everything, on all workspaces, never focused, not even by `show`, and
   * never slowed down in the background. Null where the system has no such windows.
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
  /** Asked before the window closes by the user's hand or by `close`; not by `destroy`. */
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
  /** How many pushed bytes the page has not taken yet; whoever sends much waits while it is high. */
  readonly backlog: number;
  readonly onLoaded: Notice;
  readonly onDestroyed: Notice;
  /** Its process has ended, though its window stands. The user may load it anew. */
  readonly onCrashed: Notice;
  /** A link or a script wanted to take the page elsewhere. It stayed. */
  readonly onLeaveRefused: Notice<[address: string]>;
  /** The page asked for a window of its own and got none. */
  readonly onNewWindowRefused: Notice<[address: string]>;
  load(page: 'workbench' | 'overlay', query?: Readonly<Record<string, string>>): void;
  /** Skipped in silence when the page is gone. */
  push<Key extends PushKey>(channel: Key, ...args: ChannelArguments<Key>): void;
}

export interface PageReceiver {
  /** What it throws reaches the page as a rejection. */
  request(sender: ShellPage, channel: string, args: readonly unknown[]): Promise<unknown>;
  send(sender: ShellPage, channel: string, args: readonly unknown[]): void;
}

export interface ShellTheme {
  /** Which theme the app asks the system to use; `system` follows the user's choice. */
  source: Theme;
  /** What the system prefers now, whatever the source. */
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
  /** What each display covers. */
  readonly areas: readonly Rectangle[];
  /** In the units of the areas. Null while it can't be told. */
  readonly pointer: { readonly x: number; readonly y: number } | null;
  /** A display came or went, or its measures changed. */
  readonly onChanged: Notice;
  matching(area: Rectangle): Display;
  /** Windows counts pixels where everything else counts points. */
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
  /** Empty when cancelled. */
  open(window: ShellWindow | null, dialog: OpenDialog): Promise<readonly string[]>;
  /** Null when cancelled. */
  save(window: ShellWindow | null, dialog: SaveDialog): Promise<string | null>;
}

export interface ShellSystem {
  /** Answers the empty text, or why it could not be opened. */
  openPath(path: string): Promise<string>;
  openAddress(address: string): Promise<void>;
  /** Rejects with the reason where nothing can be shown. */
  showInFolder(path: string): Promise<void>;
  /** Returns for each path null, or the reason why it is still there. Nothing is ever deleted for good instead. */
  moveToTrash(paths: readonly string[]): Promise<readonly (string | null)[]>;
}

export interface CaptureSource {
  readonly id: string;
  readonly name: string;
  readonly thumbnail: Picture;
}

/** Each pixel is four bytes: red, green, blue and alpha. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  readonly pixels: Uint8Array;
}

export interface ShellCapture {
  /** Pictures of all programs' windows, none larger than `size`. Empty where this shell gets none. */
  windows(size: { readonly width: number; readonly height: number }): Promise<readonly CaptureSource[]>;
}

/** Downloads what it finds by itself, and installs it at the latest when the app quits. */
export interface ShellUpdates {
  readonly onNotice: Notice<[UpdateNotice]>;
  /** After a failure, only a user who asks has the release feed asked again at once. */
  check(isUserAsking: boolean): Promise<void>;
  /** Installs without questions and starts the app again. */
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
      /** `CmdOrCtrl` stands for the platform's own key. */
      readonly accelerator?: string;
      /** True unless told otherwise. */
      readonly enabled?: boolean;
      readonly run: () => void;
    }
  | { readonly kind: 'menu'; readonly label: string; readonly entries: readonly MenuEntry[] }
  /** A whole menu as the shell knows it. */
  | { readonly kind: 'standard-menu'; readonly menu: 'edit' | 'view' | 'window' | 'help' };

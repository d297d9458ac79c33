/** Facts about this installation, collected again for each request. */
export interface AppInfo {
  readonly machine_id: string;
  readonly hostname: string;
  /** `darwin`, `win32`, or the name that another system gives itself. */
  readonly platform: string;
  readonly arch: string;
  readonly app_version: string;
  readonly runtime_version: string;
  readonly home_dir: string;
  readonly is_packaged: boolean;
}

/** Size and scale factor of the primary display, in device pixels. */
export interface AppDisplay {
  readonly width: number;
  readonly height: number;
  readonly scale: number;
}

const THEMES = ['light', 'dark', 'system'] as const;
export type Theme = (typeof THEMES)[number];

export function isTheme(value: unknown): value is Theme {
  return THEMES.includes(value as Theme);
}

export type MenuCommand = 'settings' | 'check-updates' | 'log-out';

export interface NativeModuleState {
  readonly available: boolean;
  readonly error: string | null;
}

export interface NativeStatus {
  readonly input_driver: NativeModuleState;
  readonly pty: NativeModuleState;
}

export interface UpdateState {
  readonly phase: 'idle' | 'checking' | 'available' | 'upToDate' | 'downloading' | 'downloaded' | 'error';
  readonly version: string | null;
  readonly percent: number | null;
  readonly message: string | null;
  /**
   * Whether the update was released while the app was closed. The app then installs it and restarts by
   * itself.
   */
  readonly autoRestart?: boolean;
}

export interface BrowserShortcut {
  readonly viewContentsId: number;
  readonly action: string;
}

/** Work that belongs to no window and ends with the app. */
export interface WorkOfApp {
  /** Commands of the agent that still run in the background. */
  readonly backgroundJobs: readonly string[];
  /** Names of the files that web pages are downloading. */
  readonly downloads: readonly string[];
}

/** Sent to a page that must ask the user before its window closes or the app quits. */
export interface ClosingRequest extends WorkOfApp {
  /** Whether the user wants to quit the app. */
  readonly quits: boolean;
}

/** File or folder that was copied or cut in the explorer. */
export interface CopiedFile {
  readonly path: string;
  readonly mode: 'copy' | 'move';
}

/** Unsent messages under one key, which a page gets to edit or send. */
export interface ClaimedMessages {
  /** Message that the page itself was editing, or null. */
  readonly own: unknown;
  /** Messages that were being edited in windows that are closed now. */
  readonly left: readonly unknown[];
}

/** Change in one window that the other windows show as well. */
export type WindowNews =
  | { readonly kind: 'setting'; readonly key: string; readonly value: unknown }
  | { readonly kind: 'project-gone'; readonly projectId: string }
  /** A file or folder was moved or renamed. */
  | { readonly kind: 'moved'; readonly from: string; readonly to: string }
  /** The entry that the explorers of all windows paste next. */
  | { readonly kind: 'copied-file'; readonly file: CopiedFile | null }
  /** A new window asks for that entry. */
  | { readonly kind: 'copied-file-wanted' }
  | { readonly kind: 'answer'; readonly id: string; readonly answer: unknown };

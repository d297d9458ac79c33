import type {
  AppDisplay,
  AppInfo,
  BrowserShortcut,
  ClaimedMessages,
  ClosingRequest,
  MenuCommand,
  NativeStatus,
  Theme,
  UpdateState,
  WindowNews,
} from '../records/app';
import type { DownloadNotice } from '../webViewWire';
import { of, push, request, send } from './table';

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const appChannels = {
  APP_INFO: request('dolva:app:info', 'app', 'info', of<() => AppInfo>()),
  APP_MISHAPS: request('dolva:app:mishaps', 'app', 'mishaps', of<() => readonly string[]>()),
  APP_DISPLAY: request('dolva:app:display', 'app', 'display', of<() => AppDisplay>()),
  APP_OPEN_PATH: request('dolva:app:open-path', 'app', 'openPath', of<(path: string) => string>()),
  APP_OPEN_EXTERNAL: request('dolva:app:open-external', 'app', 'openExternal', of<(url: string) => void>()),
  APP_SHOW_IN_FOLDER: request('dolva:app:show-in-folder', 'app', 'showInFolder', of<(path: string) => void>()),
  APP_MENU_COMMAND: push('dolva:app:menu-command', 'app', 'onMenuCommand', of<(command: MenuCommand) => void>()),
  NATIVE_STATUS: request('dolva:native:status', 'app', 'nativeStatus', of<() => NativeStatus>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const windowsChannels = {
  WIN_MINIMIZE: send('dolva:win:minimize', 'window', 'minimize', of<() => void>()),
  WIN_MAXIMIZE: send('dolva:win:maximize', 'window', 'maximize', of<() => void>()),
  WIN_CLOSE: send('dolva:win:close', 'window', 'close', of<() => void>()),
  WIN_HOLD: send('dolva:win:hold', 'window', 'hold', of<(hasUnfinishedWork: boolean | null) => void>()),
  WIN_CLOSE_HELD: push('dolva:win:close-held', 'window', 'onCloseHeld', of<(request: ClosingRequest) => void>()),
  WIN_CLOSE_ANSWER: send('dolva:win:close-answer', 'window', 'answerClosing', of<(closes: boolean) => void>()),
  WIN_IS_MAXIMIZED: request('dolva:win:is-maximized', 'window', 'isMaximized', of<() => boolean>()),
  WIN_IS_FULLSCREEN: request('dolva:win:is-fullscreen', 'window', 'isFullScreen', of<() => boolean>()),
  WIN_MAXIMIZED_CHANGED: push('dolva:win:maximized-changed', 'window', 'onMaximizedChanged', of<(maximized: boolean) => void>()),
  WIN_FULLSCREEN_CHANGED: push('dolva:win:fullscreen-changed', 'window', 'onFullScreenChanged', of<(fullScreen: boolean) => void>()),
  WIN_TELL_OTHERS: send('dolva:win:tell-others', 'window', 'tellOthers', of<(news: WindowNews) => void>()),
  WIN_NEWS: push('dolva:win:news', 'window', 'onNews', of<(news: WindowNews) => void>()),
  WIN_SET_THEME: send('dolva:win:set-theme', 'window', 'setTheme', of<(theme: Theme) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const settingsChannels = {
  STORE_GET: request('dolva:store:get', 'store', 'get', of<(key: string) => unknown>()),
  STORE_SET: request('dolva:store:set', 'store', 'set', of<(key: string, value: unknown) => void>()),
  STORE_DELETE: request('dolva:store:delete', 'store', 'delete', of<(key: string) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const unsentChannels = {
  UNSENT_TAKE: request('dolva:unsent:take', 'unsent', 'take', of<(place: string, except?: readonly string[]) => Readonly<Record<string, unknown>>>()),
  UNSENT_CLAIM: request('dolva:unsent:claim', 'unsent', 'claim', of<(place: string, key: string) => ClaimedMessages>()),
  UNSENT_LEFT: push('dolva:unsent:left', 'unsent', 'onLeft', of<() => void>()),
  UNSENT_MOVE: send('dolva:unsent:move', 'unsent', 'move', of<(fromPath: string, toPath: string) => void>()),
  UNSENT_KEEP: send('dolva:unsent:keep', 'unsent', 'keep', of<(place: string, key: string, message: unknown) => void>()),
  UNSENT_PROBLEM: push('dolva:unsent:problem', 'unsent', 'onProblem', of<(problem: string | null) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const answersChannels = {
  ANSWERS_ALL: request('dolva:answers:all', 'answers', 'all', of<() => Readonly<Record<string, unknown>>>()),
  ANSWERS_KEEP: send('dolva:answers:keep', 'answers', 'keep', of<(id: string, answer: unknown) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const updatesChannels = {
  UPDATE_STATE: push('dolva:update:state', 'updates', 'onState', of<(state: UpdateState) => void>()),
  UPDATE_CHECK: request('dolva:update:check', 'updates', 'check', of<() => UpdateState>()),
  UPDATE_INSTALL: request('dolva:update:install', 'updates', 'install', of<() => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const browserChannels = {
  BROWSER_OPEN_TAB: push('dolva:browser:open-tab', 'browser', 'onOpenTab', of<(address: string) => void>()),
  BROWSER_DOWNLOAD: push('dolva:browser:download', 'browser', 'onDownload', of<(notice: DownloadNotice) => void>()),
  BROWSER_SHORTCUT: push('dolva:browser:shortcut', 'browser', 'onShortcut', of<(shortcut: BrowserShortcut) => void>()),
} as const;

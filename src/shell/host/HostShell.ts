import { chmodSync, mkdirSync } from 'node:fs';
import type { Server } from 'node:net';
import { join } from 'node:path';
import { Notice, Question } from '../../shared/lifecycle';
import type { Theme } from '../../shared/records/app';
import { browserBlockReason } from '../chromium/browserPolicy';
import { ChromiumBrowser } from '../chromium/ChromiumBrowser';
import { ChromiumWindow, startingAddress } from '../chromium/ChromiumWindow';
import { Door } from '../door/Door';
import type { PageConnection } from '../door/PageConnection';
import { EmbeddedBrowser } from '../embedded/EmbeddedBrowser';
import { powerShellRun } from '../powerShell';
import { exportRegistry } from '../registry';
import type { DesktopShell, MainWindowOptions, PageReceiver, ShellApp, ShellWindow } from '../shell';
import { VisitorWindow } from '../visitor/VisitorWindow';
import { makeDialogs } from './dialogs';
import { endProcess } from './endProcess';
import { answerSurfaceCall } from './folderView';
import { HostDisplays } from './HostDisplays';
import { takeInstanceLock } from './instanceLock';
import { openMemory } from './memory';
import { type MenuKey, menuKeysOf } from './menuKeys';
import { profileRoot } from './profileRoot';
import { activateScript, makeSystem, runSystemProgram } from './system';
import { type SingleFileBuild, SingleFileUpdates } from './updates/SingleFileUpdates';
import { picturesOfWindows, runPowerShell } from './windowPictures';

export interface HostOptions {
  readonly version: string;
  readonly packaged: boolean;
  readonly platform: NodeJS.Platform;
  readonly folders: ShellApp['folders'];
  /** Folder with the built pages, followed by folders with the scripts that they load. */
  readonly pageFolders: readonly string[];
  /**
   * Browser that shows the windows. Null without a display: users then open the pages in their own browser.
   */
  readonly browser: {
    readonly program: string;
    readonly headless: boolean;
    readonly inspect: boolean;
    /** Folder with the built scripts that run in web pages. */
    readonly scriptFolder: string;
  } | null;
  /** Null unless the app is a packaged build with a release feed. */
  readonly updates: Omit<SingleFileBuild, 'version' | 'quit'> | null;
  /** Returns the settings that are written into the document of each page. */
  readonly pageSettings: () => Promise<Readonly<Record<string, string>>>;
}

const WINDOWS_CLOSE_MS = 5000;
const QUIT_MS = 8000;

/**
 * Creates a folder that other users of the computer can't read, because it contains the names of projects and
 * files.
 */
function makePrivate(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    chmodSync(folder, 0o700);
  } catch (error) {
    console.warn(`[shell] ${folder} may be open to other users of this computer:`, error);
  }
}

/** Whether a colour such as "#121216" is dark, judged by its red component. */
const isDark = (colour: string): boolean => Number.parseInt(colour.slice(1, 3), 16) < 0x80;

/**
 * Creates the desktop shell of the app. It shows windows of the installed browser, whose pages connect to a
 * local server.
 */
export function openHostShell(options: HostOptions): DesktopShell {
  const { folders, platform } = options;
  makePrivate(folders.userData);
  try {
    // This folder contains the user's chats and all data that was read from models.
    makePrivate(join(folders.home, 'Dolva'));
  } catch (error) {
    console.warn('[shell] the folder for projects and chats could not be created:', error);
  }
  const memory = openMemory(folders.userData);
  let door: Door | null = null;
  let lock: Server | null = null;
  let locked: Promise<boolean> | undefined;
  let receiver: PageReceiver | null = null;
  let isLeaving = false;
  let themeSource: Theme = 'system';
  // The windows show no menu, but its shortcuts work.
  let menuItems: ReadonlyMap<string, MenuKey> = new Map();
  const windows = new Set<ShellWindow>();
  const displays = new HostDisplays(platform);
  const onThemeChanged = new Notice();
  const { userData, home } = folders;
  const profiles = options.browser ? profileRoot(options.browser.program, home, userData) : userData;
  const chromium = options.browser
    ? new ChromiumBrowser({
        ...options.browser,
        profileFolder: join(profiles, 'browser'),
        isDarkByChoice: () => isDark(memory.now.background) && !memory.now.prefersDark,
      })
    : null;

  const pageOf = (window: ShellWindow | null): PageConnection | null => {
    const asked = window ?? [...windows].at(-1);
    // Cast, because all windows are created below with a `PageConnection`.
    return asked && !asked.destroyed ? (asked.page as PageConnection) : null;
  };
  const dialogs = makeDialogs(pageOf, folders.home, memory);
  const embedded = options.browser
    ? new EmbeddedBrowser({
        ...options.browser,
        platform,
        profileFolder: join(profiles, 'dolva-browser'),
        downloadFolder: () => folders.downloads,
        dialogs,
        screenSize: () => displays.primary.bounds,
        windowOf: (page) => [...windows].find((window) => window.page === page) ?? null,
      })
    : null;

  let markReady = () => {};
  const ready = new Promise<void>((resolve) => {
    markReady = resolve;
  });

  const app = {
    version: options.version,
    runtimeVersion: process.versions.node,
    packaged: options.packaged,
    folders,
    // The dock shows the browser's icon, which isn't connected to the app.
    standsInDock: false,
    ready,
    onSecondStart: new Notice(),
    onActivate: new Notice(),
    onAllWindowsClosed: new Notice(),
    onBeforeQuit: new Notice<[Question]>(),
    setName: (name: string) => {
      process.title = name;
    },
    // These functions require a native shell. Here they do nothing.
    setWindowsModelId: () => {},
    setDockIcon: () => {},
    setAboutPanel: () => {},
    takeSingleInstanceLock() {
      locked ??= takeLock();
      return locked;
    },
    quit() {
      // Windows that close during a quit call this function again.
      if (isLeaving) return;
      const question = new Question();
      try {
        app.onBeforeQuit.emit(question);
      } catch (error) {
        console.error('[shell] cleaning up failed:', error);
      }
      if (question.refused) return;
      isLeaving = true;
      void end();
    },
  } satisfies ShellApp;

  async function takeLock(): Promise<boolean> {
    lock = await takeInstanceLock(folders.userData, platform, () => {
      if (isLeaving) return false;
      app.onSecondStart.emit();
      // The app has no dock icon, so users start it again to return to it.
      app.onActivate.emit();
      if (platform === 'win32' && chromium?.processId) {
        void runSystemProgram(powerShellRun(activateScript(chromium.processId), process.env));
      }
      return true;
    });
    if (lock === null) return false;
    const reason =
      options.browser && platform === 'win32'
        ? await browserBlockReason(options.browser.program, exportRegistry)
        : null;
    if (reason !== null) throw new Error(reason);
    // Opened after the lock was taken, so that the server and the stored port of a running instance aren't
    // affected.
    door = await openDoor();
    chromium?.openAhead(startingAddress(door, 0, memory.now.background));
    // Starts the services for the pages in parallel with the browser. Errors are reported when a page
    // requests the settings.
    options.pageSettings().catch(() => {});
    markReady();
    return true;
  }

  const updates =
    options.updates &&
    new SingleFileUpdates({ ...options.updates, version: options.version, quit: () => app.quit() });

  function leave(): void {
    updates?.install();
    void endProcess();
  }

  async function end(): Promise<void> {
    const patience = setTimeout(leave, QUIT_MS);
    displays.stop();
    await closeWindows();
    await Promise.all([chromium?.close(), embedded?.close()]);
    door?.close();
    lock?.close();
    clearTimeout(patience);
    leave();
  }

  /**
   * Closes the windows before the browser, which would otherwise end its pages immediately, without letting
   * them save their data.
   */
  function closeWindows(): Promise<void> {
    return new Promise((resolve) => {
      setTimeout(resolve, WINDOWS_CLOSE_MS);
      app.onAllWindowsClosed.once(resolve);
      if (windows.size === 0) resolve();
      for (const window of windows) window.destroy();
    });
  }

  const windowOf = (targetId: string) =>
    [...windows]
      .filter((window) => window instanceof ChromiumWindow)
      .find((window) => window.isTarget(targetId));
  chromium?.onTargetGone.on((targetId) => windowOf(targetId)?.gone());
  chromium?.onTargetCrashed.on((targetId) => windowOf(targetId)?.page.onCrashed.emit());
  chromium?.onGone.on((reason) => {
    // The browser exits by itself when its last window closes.
    if (windows.size > 0 && !isLeaving) {
      console.error(`[shell] The browser that displays the windows has ended: ${reason}`);
      process.exitCode = 1;
    }
    for (const window of windows) if (window instanceof ChromiumWindow) window.gone();
  });

  async function openDoor(): Promise<Door> {
    const opened = await Door.open({
      wantedPort: memory.now.port,
      pageFolders: options.pageFolders,
      ...(embedded && {
        embed: (page, socket, request) => {
          embedded.embed(page, socket, request).catch((error: unknown) => {
            console.error('[shell] a web page could not be shown:', error);
            socket.terminate();
          });
        },
      }),
      facts: {
        platform,
        frame: 'system',
        // Only the shell's own browser lets the app answer the `beforeunload` question of the page.
        asksBeforeClose: chromium !== null,
        settings: () =>
          options.pageSettings().catch((error: unknown) => {
            // The page then shows that its service is unavailable.
            console.error('[shell] the service is unavailable:', error);
            return { problem: error instanceof Error ? error.message : String(error) };
          }),
      },
    });
    memory.remember({ port: opened.port });
    return opened;
  }

  function createMain(windowOptions: MainWindowOptions): ShellWindow {
    if (!door) throw new Error('Windows can be made once the shell is ready.');
    const openedDoor = door;
    const page = openedDoor.addPage({
      answer: (call) =>
        call.call === 'file-paths' ? window.pathsOfFiles(call.count) : answerSurfaceCall(call, folders),
      open: (query) => window.openPage(query),
    });
    page.receiver = receiver;
    page.accelerators = [...menuItems.keys()];
    page.onAccelerator.on((accelerator) => menuItems.get(accelerator)?.(window));
    page.onSurroundings.on(({ screen, prefersDark }) => {
      displays.note(window, screen);
      if (prefersDark === memory.now.prefersDark) return;
      memory.remember({ prefersDark });
      onThemeChanged.emit();
    });
    const window = chromium
      ? new ChromiumWindow(chromium, openedDoor, page, {
          ...windowOptions,
          // Only the first window is maximized. Further windows open next to it.
          maximized: windows.size === 0 && memory.now.maximized,
        })
      : new VisitorWindow(openedDoor, page, windowOptions);
    memory.remember({ background: windowOptions.background });
    window.onStateChanged.on((state) => {
      if (state !== 'minimized') memory.remember({ maximized: state === 'maximized' });
    });
    windows.add(window);
    window.onClosed.once(() => {
      windows.delete(window);
      displays.forget(window);
      if (windows.size === 0) app.onAllWindowsClosed.emit();
    });
    return window;
  }

  return {
    app,
    windows: {
      get processId() {
        return chromium?.processId ?? null;
      },
      createMain,
      createOverlay: () => null,
    },
    theme: {
      get source() {
        return themeSource;
      },
      set source(theme) {
        themeSource = theme;
      },
      get prefersDark() {
        return memory.now.prefersDark;
      },
      onChanged: onThemeChanged,
    },
    displays,
    dialogs,
    system: makeSystem(platform, runSystemProgram),
    capture: {
      windows: async (size) => (platform === 'win32' ? picturesOfWindows(runPowerShell, size) : []),
    },
    browser: embedded,
    loadUpdates: updates && (async () => updates),
    setMenu(menu) {
      // On Windows there is no shortcut to quit, and in the user's own browser the shortcut would quit the
      // browser.
      const hasQuitKey = chromium !== null && platform !== 'win32';
      menuItems = menuKeysOf(menu, hasQuitKey ? app.quit : null);
    },
    receive(given) {
      receiver = given;
      for (const window of windows) (window.page as PageConnection).receiver = given;
    },
  };
}

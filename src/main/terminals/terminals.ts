import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import type { Owner } from '../../shared/lifecycle';
import type { TerminalOpenAnswer, TerminalOptions } from '../../shared/records/tools';
import { answersWithin, FOLDER_UNREACHABLE } from '../../shell/answering';
import { powerShellOf } from '../../shell/powerShell';
import type { ShellPage, ShellWindow } from '../../shell/shell';
import type { HandlersOf } from '../handlers/handler';
import { environmentForUsers } from '../os/environmentForUsers';
import { loadPtyModule } from '../os/nativeModules';
import { hangUp } from './hangUp';
import { Terminal } from './Terminal';

/** Runs interactive shells in pseudo-terminals. Calls for a closed terminal are ignored. */
export interface Terminals {
  readonly handlers: HandlersOf<'terminals'>;
  open(options: TerminalOptions, window: ShellWindow): Promise<TerminalOpenAnswer>;
  write(id: string, data: string): void;
  resize(id: string, cols: number, rows: number): void;
  close(id: string): void;
  /** Closes all terminals. */
  stop(): void;
}

export interface TerminalFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  /** Closes all terminals when it ends. */
  readonly owner: Owner;
  /** Environment that the core itself was started with. */
  readonly env?: NodeJS.ProcessEnv;
  readonly loadPty?: typeof loadPtyModule;
}

const MIN_CELLS = 2;
const cells = (count: number) => Math.max(MIN_CELLS, count);

/**
 * Creates the terminal service. A terminal belongs to the page that opened it and is closed with the page.
 */
export function createTerminals(facts: TerminalFacts): Terminals {
  const { platform, home, owner, env = process.env, loadPty = loadPtyModule } = facts;
  const terminals = new Map<string, Terminal>();
  const followed = new WeakSet<ShellPage>();

  const hangUpAll = (closing: readonly Terminal[]) => {
    for (const { id } of closing) terminals.delete(id);
    hangUp(closing, platform);
  };

  const closeWith = (page: ShellPage) => {
    if (followed.has(page)) return;
    followed.add(page);
    const closeAll = () => hangUpAll([...terminals.values()].filter((terminal) => terminal.page === page));
    page.onDestroyed.on(closeAll);
    page.onCrashed.on(closeAll);
  };

  const stop = () => hangUpAll([...terminals.values()]);
  owner.own(stop);

  const service: Omit<Terminals, 'handlers'> = {
    async open({ cols, rows, cwd }, { page }) {
      const loaded = await loadPty();
      if (!loaded.ok) return { error: `node-pty unavailable: ${loaded.error}` };
      try {
        const { file, args } = shellOf(platform, env);
        const folder = typeof cwd === 'string' && cwd !== '' ? cwd : home;
        // Checked here, because the module would return a terminal whose process fails immediately.
        if (!(await answersWithin(folder))) return { error: FOLDER_UNREACHABLE };
        await access(folder);
        if (platform !== 'win32') await access(file, constants.X_OK);
        if (page.destroyed) return { error: 'The window has closed.' };
        const pty = loaded.module.spawn(file, args, {
          name: 'xterm-256color',
          cols: cells(cols),
          rows: cells(rows),
          cwd: folder,
          env: {
            ...environmentForUsers(env),
            TERM: 'xterm-256color',
            LANG: env.LANG || 'en_US.UTF-8',
          },
        });
        const terminal = new Terminal(pty, page, () => terminals.delete(terminal.id));
        terminals.set(terminal.id, terminal);
        closeWith(page);
        return { id: terminal.id };
      } catch (error) {
        return { error: error instanceof Error ? error.message : String(error) };
      }
    },
    write: (id, data) => terminals.get(id)?.pty.write(data),
    resize(id, cols, rows) {
      try {
        terminals.get(id)?.pty.resize(cells(cols), cells(rows));
      } catch {
        // The terminal has just closed, or the page sent invalid numbers.
      }
    },
    close(id) {
      const terminal = terminals.get(id);
      if (terminal) hangUpAll([terminal]);
    },
    stop,
  };
  return {
    ...service,
    handlers: {
      PTY_OPEN: ({ window }, options) => service.open(options, window),
      PTY_WRITE: (_caller, id, data) => service.write(id, data),
      PTY_RESIZE: (_caller, id, cols, rows) => service.resize(id, cols, rows),
      PTY_CLOSE: (_caller, id) => service.close(id),
    },
  };
}

function shellOf(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): { file: string; args: string[] } {
  if (platform === 'win32') return { file: powerShellOf(env), args: ['-NoLogo'] };
  return { file: env.SHELL || (platform === 'darwin' ? '/bin/zsh' : '/bin/bash'), args: ['-l'] };
}

import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import type { Owner } from '../../shared/lifecycle';
import type { ShellPage } from '../../shell/shell';
import { loadPtyModule } from '../os/nativeModules';
import type { TerminalServices } from '../services/terminals';
import { hangUp } from './hangUp';
import { Terminal } from './Terminal';

export interface TerminalFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  /** Closes every terminal with it. */
  readonly owner: Owner;
  /** What the core itself was started with. */
  readonly env?: NodeJS.ProcessEnv;
  readonly loadPty?: typeof loadPtyModule;
}

const LEAST_CELLS = 2;
const cells = (count: number) => Math.max(LEAST_CELLS, count);

/** Terminals belong to the page that opened them, and end with it. */
export function createTerminals(facts: TerminalFacts): TerminalServices {
  const { platform, home, owner, env = process.env, loadPty = loadPtyModule } = facts;
  const terminals = new Map<string, Terminal>();
  const followed = new WeakSet<ShellPage>();

  const close = (closing: readonly Terminal[]) => {
    for (const { id } of closing) terminals.delete(id);
    hangUp(closing, platform);
  };

  const closeWith = (page: ShellPage) => {
    if (followed.has(page)) return;
    followed.add(page);
    const closeAll = () => close([...terminals.values()].filter((terminal) => terminal.page === page));
    page.onDestroyed.on(closeAll);
    page.onCrashed.on(closeAll);
  };

  const killAllTerminals = () => close([...terminals.values()]);
  owner.own(killAllTerminals);

  return {
    async openTerminal({ cols, rows, cwd }, { page }) {
      const loaded = await loadPty();
      if (!loaded.ok) return { error: `node-pty unavailable: ${loaded.error}` };
      try {
        const { file, args } = shellOf(platform, env);
        const folder = typeof cwd === 'string' && cwd !== '' ? cwd : home;
        // The module would start a process that fails at once, and answer it as a terminal.
        await access(folder);
        if (platform !== 'win32') await access(file, constants.X_OK);
        if (page.destroyed) return { error: 'The window has closed.' };
        const pty = loaded.module.spawn(file, args, {
          name: 'xterm-256color',
          cols: cells(cols),
          rows: cells(rows),
          cwd: folder,
          env: { ...env, TERM: 'xterm-256color', LANG: env.LANG || 'en_US.UTF-8' },
        });
        const terminal = new Terminal(pty, page, () => terminals.delete(terminal.id));
        terminals.set(terminal.id, terminal);
        closeWith(page);
        return { id: terminal.id };
      } catch (error) {
        return { error: error instanceof Error ? error.message : String(error) };
      }
    },
    writeTerminal: (id, data) => terminals.get(id)?.pty.write(data),
    resizeTerminal(id, cols, rows) {
      try {
        terminals.get(id)?.pty.resize(cells(cols), cells(rows));
      } catch {
        // It has just ended, or the page passed no numbers.
      }
    },
    closeTerminal(id) {
      const terminal = terminals.get(id);
      if (terminal) close([terminal]);
    },
    killAllTerminals,
  };
}

function shellOf(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): { file: string; args: string[] } {
  if (platform === 'win32') return { file: 'powershell.exe', args: ['-NoLogo'] };
  return { file: env.SHELL || (platform === 'darwin' ? '/bin/zsh' : '/bin/bash'), args: ['-l'] };
}

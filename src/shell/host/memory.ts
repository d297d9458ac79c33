import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** State that the shell keeps between starts. Losing it does no harm. */
export interface ShellMemory {
  /** Port of the pages. It is part of their origin, so their browser storage depends on it. */
  port: number;
  prefersDark: boolean;
  /** Background colour of the last window, used for the first window of the next start. */
  background: string;
  /** Whether the last window was maximized. */
  maximized: boolean;
  /** Folder in which the user last selected something in a file dialog. Initially empty. */
  chosenIn: string;
}

/** Highest port that browsers block. They refuse to open pages on certain ports up to this one. */
const LAST_BLOCKED_PORT = 10_080;

const FIRST: ShellMemory = {
  port: 47_610,
  prefersDark: false,
  background: '#EDEEF2',
  maximized: false,
  chosenIn: '',
};

export interface MemoryKeeper {
  readonly now: Readonly<ShellMemory>;
  remember(change: Partial<ShellMemory>): void;
}

export function openMemory(userData: string): MemoryKeeper {
  const path = join(userData, 'shell.json');
  let now = { ...FIRST, ...load(path) };
  return {
    get now() {
      return now;
    },
    remember(change) {
      const before = JSON.stringify(now);
      now = { ...now, ...change };
      if (JSON.stringify(now) === before) return;
      try {
        writeFileSync(path, JSON.stringify(now));
      } catch (error) {
        console.warn('[shell] the state of the windows could not be saved:', error);
      }
    },
  };
}

const isUsable = (port: unknown): boolean =>
  Number.isInteger(port) && Number(port) > LAST_BLOCKED_PORT && Number(port) < 65_536;

function load(path: string): Partial<ShellMemory> {
  try {
    const { port, prefersDark, background, maximized, chosenIn } = JSON.parse(
      readFileSync(path, 'utf8'),
    ) as Partial<ShellMemory>;
    return {
      ...(isUsable(port) && { port }),
      ...(typeof prefersDark === 'boolean' && { prefersDark }),
      ...(typeof background === 'string' && { background }),
      ...(typeof maximized === 'boolean' && { maximized }),
      ...(typeof chosenIn === 'string' && { chosenIn }),
    };
  } catch {
    return {};
  }
}

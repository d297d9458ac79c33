import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** What the shell remembers between starts. All of it can be lost without harm. */
export interface ShellMemory {
  /** The pages' origin holds this port, and with it whatever they keep in their own storage. */
  port: number;
  prefersDark: boolean;
  /** Of the last window, with which the next start begins. */
  background: string;
  /** Whether the last window filled the screen. */
  maximized: boolean;
  /** Where the person last chose something in a file dialog; empty at first. */
  chosenIn: string;
}

/** Browsers open no page at some ports, all of which lie up to here. */
const LAST_REFUSED_PORT = 10_080;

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
        console.warn('[shell] what to remember could not be written:', error);
      }
    },
  };
}

const isUsable = (port: unknown): boolean =>
  Number.isInteger(port) && Number(port) > LAST_REFUSED_PORT && Number(port) < 65_536;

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

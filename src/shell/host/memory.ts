import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** What the shell remembers between starts. All of it can be lost without harm. */
export interface ShellMemory {
  /** The pages' origin holds this port, and with it whatever they keep in their own storage. */
  port: number;
  prefersDark: boolean;
}

const FIRST: ShellMemory = { port: 47_610, prefersDark: false };

export function openMemory(userData: string): {
  readonly now: Readonly<ShellMemory>;
  remember(change: Partial<ShellMemory>): void;
} {
  const path = join(userData, 'shell.json');
  let now = { ...FIRST, ...load(path) };
  return {
    get now() {
      return now;
    },
    remember(change) {
      const next = { ...now, ...change };
      if (next.port === now.port && next.prefersDark === now.prefersDark) return;
      now = next;
      try {
        writeFileSync(path, JSON.stringify(now));
      } catch (error) {
        console.warn('[shell] what to remember could not be written:', error);
      }
    },
  };
}

function load(path: string): Partial<ShellMemory> {
  try {
    const { port, prefersDark } = JSON.parse(readFileSync(path, 'utf8')) as Partial<ShellMemory>;
    return {
      ...(Number.isInteger(port) && { port }),
      ...(typeof prefersDark === 'boolean' && { prefersDark }),
    };
  } catch {
    return {};
  }
}

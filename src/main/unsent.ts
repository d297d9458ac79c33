import { createHash } from 'node:crypto';
import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../shared/isRecord';
import type { ShellPage } from '../shell/shell';
import type { HandlersOf } from './handlers/handler';

/**
 * What people wrote and did not send, a file a place; a place is a user's share of a project. Only the pages
 * know what the messages hold.
 */
export class UnsentMessages {
  readonly #folder: string;
  readonly #places = new Map<string, Map<string, unknown>>();
  /** The page that has a message in its hands. It must not stand in two windows and go out from both. */
  readonly #holders = new Map<string, ShellPage>();

  readonly handlers: HandlersOf<'unsent'> = {
    UNSENT_TAKE: ({ page }, place) => this.take(page, String(place)),
    UNSENT_KEEP: ({ page }, place, key, message) => this.keep(page, String(place), String(key), message),
  };

  constructor(userDataFolder: string) {
    this.#folder = join(userDataFolder, 'unsent');
  }

  /** All messages of a place but those that another open page has. */
  take(page: ShellPage, place: string): Readonly<Record<string, unknown>> {
    const free = [...this.#messagesOf(place)].filter(([key]) => {
      const holder = this.#holders.get(`${place} ${key}`);
      return !holder || holder === page || holder.destroyed;
    });
    for (const [key] of free) this.#holders.set(`${place} ${key}`, page);
    return Object.fromEntries(free);
  }

  /** On the disk before it returns; null takes a message away. */
  keep(page: ShellPage, place: string, key: string, message: unknown): void {
    const messages = this.#messagesOf(place);
    if (message === null && !messages.has(key)) return;
    if (message === null) messages.delete(key);
    else messages.set(key, message);
    this.#holders.set(`${place} ${key}`, page);
    this.#save(place, messages);
  }

  #messagesOf(place: string): Map<string, unknown> {
    const known = this.#places.get(place);
    if (known) return known;
    const read = new Map(Object.entries(this.#read(place)));
    this.#places.set(place, read);
    return read;
  }

  #fileOf(place: string): string {
    return join(this.#folder, `${createHash('sha256').update(place).digest('hex').slice(0, 32)}.json`);
  }

  #read(place: string): Readonly<Record<string, unknown>> {
    const path = this.#fileOf(place);
    try {
      const stored: unknown = JSON.parse(readFileSync(path, 'utf8'));
      return isRecord(stored) ? stored : {};
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        console.warn(`[unsent] ${path} could not be read:`, error);
      }
      return {};
    }
  }

  /** By a second file that takes the place of the first, so that there is never half of one. */
  #save(place: string, messages: ReadonlyMap<string, unknown>): void {
    // Other users of the computer have no business here.
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    const path = this.#fileOf(place);
    const file = openSync(`${path}.tmp`, 'w', 0o600);
    try {
      writeFileSync(file, JSON.stringify(Object.fromEntries(messages)));
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(`${path}.tmp`, path);
  }
}

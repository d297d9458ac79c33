import { createHash } from 'node:crypto';
import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../shared/isRecord';
import type { ShellPage } from '../shell/shell';
import type { HandlersOf } from './handlers/handler';

/** Of what several windows wrote under one key, each has its own. */
interface Unsent {
  readonly key: string;
  message: unknown;
  /** The page that has it in its hands. It must not stand in two windows and go out from both. */
  holder: ShellPage | null;
}

/**
 * What people wrote and did not send, a file a place; a place is a user's share of a project. Only the pages
 * know what the messages hold.
 */
export class UnsentMessages {
  readonly #folder: string;
  readonly #places = new Map<string, Unsent[]>();

  readonly handlers: HandlersOf<'unsent'> = {
    UNSENT_TAKE: ({ page }, place) => this.take(page, String(place)),
    UNSENT_KEEP: ({ page }, place, key, message) => this.keep(page, String(place), String(key), message),
  };

  constructor(userDataFolder: string) {
    this.#folder = join(userDataFolder, 'unsent');
  }

  /** All messages of a place but those that another open page has. */
  take(page: ShellPage, place: string): Readonly<Record<string, unknown>> {
    const messages = this.#messagesOf(place);
    for (const message of messages) {
      const isFree = message.holder === null || message.holder.destroyed;
      if (isFree && !ownOf(messages, page, message.key)) message.holder = page;
    }
    return Object.fromEntries(
      messages.filter(({ holder }) => holder === page).map(({ key, message }) => [key, message]),
    );
  }

  /** On the disk before it returns; null takes away what the page has, and nothing of another window. */
  keep(page: ShellPage, place: string, key: string, message: unknown): void {
    const messages = this.#messagesOf(place);
    const own = ownOf(messages, page, key);
    if (!own && message === null) return;
    if (!own) messages.push({ key, message, holder: page });
    else if (message === null) messages.splice(messages.indexOf(own), 1);
    else own.message = message;
    this.#save(place, messages);
  }

  #messagesOf(place: string): Unsent[] {
    const known = this.#places.get(place);
    if (known) return known;
    const read = this.#read(place).map(([key, message]) => ({ key, message, holder: null }));
    this.#places.set(place, read);
    return read;
  }

  #fileOf(place: string): string {
    return join(this.#folder, `${createHash('sha256').update(place).digest('hex').slice(0, 32)}.json`);
  }

  #read(place: string): readonly (readonly [key: string, message: unknown])[] {
    const path = this.#fileOf(place);
    try {
      const stored: unknown = JSON.parse(readFileSync(path, 'utf8'));
      if (Array.isArray(stored))
        return stored.filter((one) => Array.isArray(one) && typeof one[0] === 'string');
      // Until two windows could write under one key, it was a record.
      return isRecord(stored) ? Object.entries(stored) : [];
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        console.warn(`[unsent] ${path} could not be read:`, error);
      }
      return [];
    }
  }

  /** By a second file that takes the place of the first, so that there is never half of one. */
  #save(place: string, messages: readonly Unsent[]): void {
    // Other users of the computer have no business here.
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    const path = this.#fileOf(place);
    const file = openSync(`${path}.tmp`, 'w', 0o600);
    try {
      writeFileSync(file, JSON.stringify(messages.map(({ key, message }) => [key, message])));
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(`${path}.tmp`, path);
  }
}

const ownOf = (messages: readonly Unsent[], page: ShellPage, wanted: string) =>
  messages.find(({ key, holder }) => key === wanted && holder === page);

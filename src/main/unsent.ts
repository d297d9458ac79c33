import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { diskReason } from '../node/reasonOf';
import { sha256Of } from '../node/sha256';
import { Notice } from '../shared/lifecycle';
import { fieldsOf, itemsOf } from '../shared/read';
import type { ClaimedMessages } from '../shared/records/app';
import { isHeld, moveOverSync } from '../shell/moveOverSync';
import type { ShellPage } from '../shell/shell';
import type { HandlersOf } from './handlers/handler';

/** An unsent message. Several windows can each have a message under the same key. */
interface Unsent {
  readonly key: string;
  message: unknown;
  /**
   * Page that is editing the message, or null since the app started. A message must not appear in two windows, or
   * both could send it.
   */
  holder: ShellPage | null;
  /** Whether the holder has the message from a window that was closed while others stayed open. */
  isLeft?: boolean;
}

interface Kept {
  /** Null if the file can't be used. */
  readonly place: string | null;
  readonly messages: readonly (readonly [key: string, message: unknown])[];
}

const AGAIN_MS = 5000;

/**
 * Stores messages that the user has written but not sent, with one file per place. A place is a user's part
 * of a project, or a name that ends in the path of a document. Only the pages know the content of the
 * messages.
 */
export class UnsentMessages {
  /**
   * Emitted after each attempt to save: with the reason if messages could not be saved, or null if all are
   * saved.
   */
  readonly onProblem = new Notice<[problem: string | null]>();
  /** Emitted when a window has closed that may have left messages to the others. */
  readonly onLeft = new Notice();
  readonly #folder: string;
  readonly #places = new Map<string, Unsent[]>();
  readonly #unsaved = new Set<string>();
  readonly #followed = new WeakSet<ShellPage>();
  /** Places whose file couldn't be opened yet. It must not be replaced before its messages are read. */
  readonly #unread = new Set<string>();
  #again: NodeJS.Timeout | undefined;

  readonly handlers: HandlersOf<'unsent'> = {
    UNSENT_TAKE: ({ page }, place, except) => this.take(page, String(place), itemsOf(except)),
    UNSENT_CLAIM: ({ page }, place, key) => this.claim(page, String(place), String(key)),
    UNSENT_MOVE: (_from, fromPath, toPath) => this.move(String(fromPath), String(toPath)),
    UNSENT_KEEP: ({ page }, place, key, message) => this.keep(page, String(place), String(key), message),
  };

  constructor(userDataFolder: string) {
    this.#folder = join(userDataFolder, 'unsent');
  }

  /** Returns the messages of a place, except those under some keys and those that another open page is editing. */
  take(page: ShellPage, place: string, except: readonly unknown[] = []): Readonly<Record<string, unknown>> {
    const messages = this.#messagesOf(place).filter(({ key }) => !except.includes(key));
    for (const message of messages) {
      if (isFree(message) && !ownOf(messages, page, message.key)) this.#hand(message, page);
    }
    return Object.fromEntries(
      messages.filter(({ holder }) => holder === page).map(({ key, message }) => [key, message]),
    );
  }

  /**
   * Hands a page all messages under a key, except those that another open page is editing. `own` is what the page
   * itself was editing, and `left` contains what closed windows have left. The next call of `keep` replaces both.
   */
  claim(page: ShellPage, place: string, key: string): ClaimedMessages {
    const messages = this.#messagesOf(place).filter((message) => message.key === key);
    for (const message of messages) if (isFree(message)) this.#hand(message, page);
    const held = messages.filter(({ holder }) => holder === page);
    // After a restart, the first message continues where its window was.
    const own = held.find(({ isLeft }) => !isLeft);
    return {
      own: own?.message ?? null,
      left: held.filter((message) => message !== own).map(({ message }) => message),
    };
  }

  #hand(message: Unsent, page: ShellPage): void {
    message.isLeft = message.holder !== null;
    message.holder = page;
    this.#follow(page);
  }

  #follow(page: ShellPage): void {
    if (this.#followed.has(page)) return;
    this.#followed.add(page);
    page.onDestroyed.once(() => this.onLeft.emit());
  }

  /**
   * Saves a message before it returns, unless the disk refuses. Null deletes the page's own messages, but not
   * those of another window.
   */
  keep(page: ShellPage, place: string, key: string, message: unknown): void {
    const messages = this.#messagesOf(place);
    const [own, ...claimed] = messages.filter((kept) => kept.key === key && kept.holder === page);
    if (!own && message === null) return;
    this.#follow(page);
    if (own) Object.assign(own, { message, isLeft: false });
    else messages.push({ key, message, holder: page });
    const replaced = message === null ? [own, ...claimed] : claimed;
    this.#places.set(
      place,
      messages.filter((kept) => !replaced.includes(kept)),
    );
    this.#unsaved.add(place);
    this.#saveAll();
  }

  /** Removes the messages of deleted chats, and all messages of a deleted project, also those of other windows. */
  forget(chatIds: readonly string[], projectId: string | null): void {
    for (const place of this.#knownPlaces()) {
      const messages = this.#messagesOf(place);
      const isWhole = projectId !== null && place.endsWith(` ${projectId}`);
      const kept = messages.filter(({ key }) => !isWhole && !chatIds.includes(key));
      if (kept.length === messages.length) continue;
      this.#places.set(place, kept);
      this.#unsaved.add(place);
    }
    this.#saveAll();
  }

  #saveAll(): void {
    clearTimeout(this.#again);
    let problem: string | null = null;
    for (const place of this.#unsaved) {
      const messages = this.#messagesOf(place);
      // The messages may have moved to another place, where they could not be saved.
      if (messages.length === 0 && problem !== null) continue;
      try {
        this.#save(place, messages);
        this.#unsaved.delete(place);
      } catch (error) {
        console.warn(`[unsent] messages could not be saved: ${error}`);
        const reason = diskReason(error) ?? 'Dolva cannot write to its folder.';
        problem = `${reason} Messages you have not sent and edits that wait are lost if Dolva closes now.`;
      }
    }
    if (problem !== null) this.#again = setTimeout(() => this.#saveAll(), AGAIN_MS).unref();
    this.onProblem.emit(problem);
  }

  /**
   * Moves the messages about a document when the document, or a folder that contains it, gets another path.
   */
  move(fromPath: string, toPath: string): void {
    if (fromPath === toPath) return;
    for (const place of this.#knownPlaces()) {
      const moved = movedPlace(place, fromPath, toPath);
      if (moved === null) continue;
      const messages = this.#messagesOf(place);
      const targetMessages = this.#messagesOf(moved);
      if (messages.length === 0 || this.#unread.has(place)) continue;
      targetMessages.push(...messages);
      this.#places.set(place, []);
      // The new place is saved first.
      this.#unsaved.delete(place);
      this.#unsaved.add(moved).add(place);
    }
    this.#saveAll();
  }

  #knownPlaces(): ReadonlySet<string> {
    const names = existsSync(this.#folder) ? readdirSync(this.#folder) : [];
    const files = names.filter((name) => name.endsWith('.json'));
    const kept = files.flatMap((name) => this.#read(join(this.#folder, name))?.place ?? []);
    return new Set([...kept, ...this.#places.keys()]);
  }

  #messagesOf(place: string): Unsent[] {
    const known = this.#places.get(place);
    if (known && !this.#unread.has(place)) return known;
    const messages = known ?? [];
    this.#places.set(place, messages);
    const stored = this.#read(this.#fileOf(place));
    if (stored) {
      messages.push(...stored.messages.map(([key, message]) => ({ key, message, holder: null })));
      this.#unread.delete(place);
    } else {
      this.#unread.add(place);
    }
    return messages;
  }

  #fileOf(place: string): string {
    return join(this.#folder, `${sha256Of(place).slice(0, 32)}.json`);
  }

  /** Returns null if the file can't be opened because of its permissions or another program. */
  #read(path: string): Kept | null {
    try {
      const { place, messages } = fieldsOf(JSON.parse(readFileSync(path, 'utf8')));
      if (typeof place !== 'string' || !Array.isArray(messages)) return NOTHING;
      return {
        place,
        messages: messages.filter(
          (entry): entry is [string, unknown] => Array.isArray(entry) && typeof entry[0] === 'string',
        ),
      };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        console.warn(`[unsent] ${path} could not be read:`, error);
      }
      return isHeld(error) ? null : NOTHING;
    }
  }

  /**
   * Writes a temporary file and moves it over the old one, so that the file is never incomplete. Without messages,
   * deletes the file.
   */
  #save(place: string, messages: readonly Unsent[]): void {
    if (this.#unread.has(place)) throw new Error('The file with earlier messages can’t be opened.');
    if (messages.length === 0) {
      rmSync(this.#fileOf(place), { force: true });
      return;
    }
    // Other users of the computer must not read the messages.
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    const path = this.#fileOf(place);
    const file = openSync(`${path}.tmp`, 'w', 0o600);
    try {
      writeFileSync(
        file,
        JSON.stringify({ place, messages: messages.map(({ key, message }) => [key, message]) }),
      );
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    moveOverSync(`${path}.tmp`, path);
  }
}

const NOTHING: Kept = { place: null, messages: [] };

/**
 * Returns the new place of a document's messages, or null if the place doesn't belong to the moved path. The
 * text before the path in a place contains no slash.
 */
function movedPlace(place: string, fromPath: string, toPath: string): string | null {
  const [, before = '', path = ''] = /^([^/]* )((?:[a-z]:)?\/.*)$/is.exec(place) ?? [];
  return path === fromPath || path.startsWith(`${fromPath}/`)
    ? before + toPath + path.slice(fromPath.length)
    : null;
}

const isFree = ({ holder }: Unsent) => holder === null || holder.destroyed;

const ownOf = (messages: readonly Unsent[], page: ShellPage, wanted: string) =>
  messages.find(({ key, holder }) => key === wanted && holder === page);

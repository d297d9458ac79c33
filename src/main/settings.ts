import { randomUUID } from 'node:crypto';
import {
  chmodSync,
  closeSync,
  existsSync,
  fsyncSync,
  linkSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../shared/isRecord';
import { isHeld, moveOverSync, retryWhileHeldSync } from '../shell/moveOverSync';
import type { HandlersOf } from './handlers/handler';

type Space = Record<string, unknown>;

interface SettingsFile {
  machine: {
    /** Id of this installation on the computer that used it last. */
    id: string;
    /** Id of this installation on each computer that has used this file or a copy of it. */
    computers: Record<string, string>;
  };
  /** Values that pages store under `session:` keys: the sign-in session. */
  storage: Space;
  settings: Space;
}

/**
 * Stores the app's settings in a JSON file. Keys are flat: a dot is part of the key. Every change is on disk
 * before the call returns. The file is replaced as a whole, so that a crash during a write leaves either the
 * old or the new file.
 */
export class SettingsStore {
  readonly #path: string;
  /**
   * Backup with the state before the last change. Chats are tied to the machine's id, which must not be lost
   * with a damaged file.
   */
  readonly #earlierPath: string;
  readonly #content: SettingsFile;

  readonly handlers: HandlersOf<'settings'> = {
    STORE_GET: (_caller, key) => (isSessionKey(key) ? this.getStorageValue(key) : this.getSetting(key)),
    STORE_SET: (_caller, key, value) =>
      isSessionKey(key) ? this.setStorageValue(key, String(value)) : this.setSetting(key, value),
    STORE_DELETE: (_caller, key) =>
      isSessionKey(key) ? this.deleteStorageValue(key) : this.deleteSetting(key),
  };

  /**
   * @param tell called with a message for the user if the file is damaged
   * @param computer text that identifies this computer, or null if the system has none
   */
  constructor(
    userDataFolder: string,
    private readonly tell: (mishap: string) => void = () => {},
    private readonly computer: string | null = null,
  ) {
    mkdirSync(userDataFolder, { recursive: true });
    this.#path = join(userDataFolder, 'dolva.json');
    this.#earlierPath = join(userDataFolder, 'dolva.earlier.json');
    this.#content = this.#read() ?? { machine: { id: '', computers: {} }, storage: {}, settings: {} };
    if (!existsSync(this.#path)) this.#save();
  }

  getSetting(key: string): unknown {
    return read(this.#content.settings, key);
  }

  setSetting(key: string, value: unknown): void {
    this.#write(this.#content.settings, key, value);
  }

  deleteSetting(key: string): void {
    this.#delete(this.#content.settings, key);
  }

  getStorageValue(key: string): unknown {
    return read(this.#content.storage, key);
  }

  setStorageValue(key: string, value: unknown): void {
    this.#write(this.#content.storage, key, value);
  }

  deleteStorageValue(key: string): void {
    this.#delete(this.#content.storage, key);
    // Saved a second time, so that the backup doesn't contain the ended session either.
    this.#save();
  }

  /**
   * Returns the id of this installation on this computer, which is created at the first call. A computer with a
   * copy of the file gets its own, because the service sends the agent's commands to all that have the same
   * one.
   */
  getMachineId(): string {
    const { machine } = this.#content;
    const { computer } = this;
    const known = computer === null ? undefined : machine.computers[computer];
    const isCopy = computer !== null && !known && Object.keys(machine.computers).length > 0;
    const id = known || (!isCopy && machine.id) || randomUUID();
    const isStored = id === machine.id;
    if (isStored && (computer === null || known)) return id;
    machine.id = id;
    if (computer !== null) machine.computers[computer] = id;
    try {
      this.#save();
    } catch (error) {
      // The id was stored while the computer was unknown. The next change of a setting adds the computer.
      if (!isStored) throw error;
    }
    return id;
  }

  #write(space: Space, key: string, value: unknown): void {
    const before = Object.getOwnPropertyDescriptor(space, key);
    // Defined as a property, so that a key such as `__proto__` is stored like any other.
    Object.defineProperty(space, key, { value, enumerable: true, configurable: true, writable: true });
    try {
      this.#save();
    } catch (error) {
      // A value that could not be saved must not be returned by later reads.
      if (before) Object.defineProperty(space, key, before);
      else delete space[key];
      throw error;
    }
  }

  #delete(space: Space, key: string): void {
    if (!Object.hasOwn(space, key)) return;
    delete space[key];
    this.#save();
  }

  /**
   * Returns null if the file doesn't exist, or if it is damaged and there is no backup. Throws if a file can't
   * be opened because of its permissions or another program: its content is intact then, and must not be
   * replaced.
   */
  #read(): SettingsFile | null {
    try {
      return readSettings(this.#path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
      if (isHeld(error)) throw error;
      const earlier = this.#earlier();
      const kept = this.#putAside(error);
      this.tell(
        earlier
          ? 'Dolva’s settings were damaged. It uses the state before their last change.'
          : `Dolva’s settings were damaged, so it begins with new ones. The damaged file is kept as ${kept}.`,
      );
      return earlier;
    }
  }

  #earlier(): SettingsFile | null {
    try {
      return readSettings(this.#earlierPath);
    } catch (error) {
      if (isHeld(error)) throw error;
      return null;
    }
  }

  #putAside(reason: unknown): string {
    const kept = `${this.#path}.damaged-${new Date().toISOString().replaceAll(':', '.')}`;
    renameSync(this.#path, kept);
    closeToOthers(kept);
    console.warn(`[settings] ${this.#path} could not be read and is kept as ${kept}:`, reason);
    return kept;
  }

  #keepEarlier(): void {
    try {
      rmSync(this.#earlierPath, { force: true });
      linkSync(this.#path, this.#earlierPath);
    } catch {
      // There is no file yet, or the file system doesn't support hard links. Then there is no backup.
    }
  }

  #save(): void {
    // The name is always the same, so that a file left by a killed process, which contains the sign-in
    // session, is overwritten.
    const temporary = `${this.#path}.tmp`;
    const text = JSON.stringify(this.#content, null, 2);
    // Only this user may read the file, because it contains the sign-in session.
    const file = openSync(temporary, 'w', 0o600);
    try {
      writeFileSync(file, text);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    this.#keepEarlier();
    try {
      moveOverSync(temporary, this.#path);
    } catch (error) {
      rmSync(temporary, { force: true });
      throw error;
    }
  }
}

function readSettings(path: string): SettingsFile {
  const stored: unknown = JSON.parse(retryWhileHeldSync(() => readFileSync(path, 'utf8')));
  if (!isRecord(stored)) throw new Error('It holds no settings.');
  const { machine = {}, storage = {}, settings = {} } = stored;
  const { id = '', computers = {} } = isRecord(machine) ? machine : { id: null };
  if (typeof id !== 'string' || !isRecord(storage) || !isRecord(settings)) {
    throw new Error('Its settings are of other types.');
  }
  closeToOthers(path);
  const ids = Object.entries(isRecord(computers) ? computers : {}).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  );
  return { machine: { id, computers: Object.fromEntries(ids) }, storage, settings };
}

/**
 * Makes a file readable only for this user. A file restored from a backup may be readable for everyone, and
 * it contains the sign-in session.
 */
function closeToOthers(path: string): void {
  try {
    chmodSync(path, 0o600);
  } catch (error) {
    console.warn(`[settings] ${path} may be open to other users of this computer:`, error);
  }
}

function read(space: Space, key: string): unknown {
  return Object.hasOwn(space, key) ? (space[key] ?? null) : null;
}

/**
 * Whether the key belongs to the sign-in client, which stores its session as strings, apart from the
 * settings.
 */
function isSessionKey(key: unknown): boolean {
  if (typeof key !== 'string') throw new Error('A settings key must be a text.');
  return key.startsWith('session:');
}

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
import { moveOverSync } from '../shell/moveOverSync';
import type { HandlersOf } from './handlers/handler';

type Space = Record<string, unknown>;

interface SettingsFile {
  machine: { id: string };
  /** What the pages keep under `session:` keys: the sign-in. */
  storage: Space;
  settings: Space;
}

/**
 * The app's one lasting key-value file. Keys are flat: a dot in a key is part of it. Every change is on the
 * disk before the call returns, by a temporary file moved over the old one, so that a process that dies in
 * the middle of a write leaves the old file or the new one and never half of either.
 */
export class SettingsStore {
  readonly #path: string;
  /** The state before the last change. Chats hang on the machine's id, so it must not be lost with one file. */
  readonly #earlierPath: string;
  readonly #content: SettingsFile;

  readonly handlers: HandlersOf<'settings'> = {
    STORE_GET: (_caller, key) => (isSessionKey(key) ? this.getStorageValue(key) : this.getSetting(key)),
    STORE_SET: (_caller, key, value) =>
      isSessionKey(key) ? this.setStorageValue(key, String(value)) : this.setSetting(key, value),
    STORE_DELETE: (_caller, key) =>
      isSessionKey(key) ? this.deleteStorageValue(key) : this.deleteSetting(key),
  };

  /** `tell` takes what the user has to know of a damaged file. */
  constructor(
    userDataFolder: string,
    private readonly tell: (mishap: string) => void = () => {},
  ) {
    mkdirSync(userDataFolder, { recursive: true });
    this.#path = join(userDataFolder, 'dolva.json');
    this.#earlierPath = join(userDataFolder, 'dolva.earlier.json');
    this.#content = this.#read() ?? { machine: { id: '' }, storage: {}, settings: {} };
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
    // Once more, so that the state before holds no sign-in that has ended either.
    this.#save();
  }

  /** The identity of this installation, made once. */
  getMachineId(): string {
    if (this.#content.machine.id === '') {
      this.#content.machine.id = randomUUID();
      this.#save();
    }
    return this.#content.machine.id;
  }

  #write(space: Space, key: string, value: unknown): void {
    const before = Object.getOwnPropertyDescriptor(space, key);
    // A key such as `__proto__` must become an entry like any other.
    Object.defineProperty(space, key, { value, enumerable: true, configurable: true, writable: true });
    try {
      this.#save();
    } catch (error) {
      // What could not be saved must not be answered either.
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

  /** Null when there is no file, and no copy either. */
  #read(): SettingsFile | null {
    try {
      return readSettings(this.#path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
      const kept = this.#putAside(error);
      const earlier = this.#earlier();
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
    } catch {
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
      // There is none yet, or the disk knows no second names; then the copy is left out.
    }
  }

  #save(): void {
    // Always the same name: what a killed process left there is written over, not left lying with the sign-in.
    const temporary = `${this.#path}.tmp`;
    const text = JSON.stringify(this.#content, null, 2);
    // Only this user may read the file: it holds the sign-in.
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
  const stored: unknown = JSON.parse(readFileSync(path, 'utf8'));
  if (!isRecord(stored)) throw new Error('It holds no settings.');
  const { machine = {}, storage = {}, settings = {} } = stored;
  const { id = '' } = isRecord(machine) ? machine : { id: null };
  if (typeof id !== 'string' || !isRecord(storage) || !isRecord(settings)) {
    throw new Error('Its settings are of other types.');
  }
  closeToOthers(path);
  return { machine: { id }, storage, settings };
}

/** Files from elsewhere, such as a backup, may be open to every user, and the sign-in is in them. */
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

/** The sign-in client keeps its session under such keys, as texts, apart from the settings. */
function isSessionKey(key: unknown): boolean {
  if (typeof key !== 'string') throw new Error('A settings key must be a text.');
  return key.startsWith('session:');
}

import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/isRecord';
import type { Stop } from '../../shared/lifecycle';
import { documentKey } from './documents';

const SECONDS_BELOW = 1e12;
const CHECK_MS = 2000;

interface Follower {
  readonly key: string;
  readonly onChange: (isBusy: boolean) => void;
  wasBusy: boolean;
}

/**
 * Finds the documents of one CAD program that the agent is working in. The agent's scripts record this in a
 * file in the folder of their chat. The file of a crashed script expires after `maxAgeMs`.
 */
export class AgentWork {
  readonly #followers = new Set<Follower>();
  #timer: NodeJS.Timeout | undefined;
  #isChecking = false;

  constructor(
    private readonly home: string,
    private readonly stateFileName: string,
    private readonly maxAgeMs = 90_000,
  ) {}

  async isBusy(path: string): Promise<boolean> {
    return (await this.#busyDocuments()).has(documentKey(path));
  }

  /**
   * Calls `onChange` whenever the agent starts or stops working in the document. The files are read once per
   * check, however many documents are followed.
   */
  follow(path: string, onChange: (isBusy: boolean) => void): Stop {
    const follower: Follower = { key: documentKey(path), onChange, wasBusy: false };
    this.#followers.add(follower);
    this.#timer ??= setInterval(() => void this.check(), CHECK_MS).unref();
    return () => {
      this.#followers.delete(follower);
      if (this.#followers.size > 0) return;
      clearInterval(this.#timer);
      this.#timer = undefined;
    };
  }

  /** Checks all followed documents. This also happens every two seconds. */
  async check(): Promise<void> {
    if (this.#isChecking) return;
    this.#isChecking = true;
    const busy = await this.#busyDocuments().finally(() => {
      this.#isChecking = false;
    });
    for (const follower of [...this.#followers]) {
      const isBusy = busy.has(follower.key);
      if (isBusy === follower.wasBusy) continue;
      follower.wasBusy = isBusy;
      follower.onChange(isBusy);
    }
  }

  async #busyDocuments(): Promise<ReadonlySet<string>> {
    const chats = join(this.home, 'Dolva', 'chats');
    const names = await readdir(chats).catch(() => []);
    const files = names.map((chat) => join(chats, chat, 'intermediate', this.stateFileName));
    const states = await Promise.all(files.map(readState));
    return new Set(
      states
        .filter((state) => state?.busy && this.#isRecent(state.time))
        .flatMap((state) => state?.documents ?? [])
        .filter((path) => typeof path === 'string' && path !== '')
        .map((path) => documentKey(String(path))),
    );
  }

  #isRecent(time: number): boolean {
    return Math.abs(Date.now() - time) <= this.maxAgeMs;
  }
}

interface RunState {
  readonly busy: boolean;
  readonly time: number;
  readonly documents: readonly unknown[];
}

async function readState(path: string): Promise<RunState | null> {
  try {
    const state: unknown = JSON.parse(await readFile(path, 'utf8'));
    if (!isRecord(state)) return null;
    const { busy, time, document_path, project } = state;
    // Without a time in the file, its modification time counts, so that the file of a crashed script still
    // expires.
    const at = parseStateTime(time) ?? (await stat(path)).mtimeMs;
    return { busy: Boolean(busy), time: at, documents: [document_path, project] };
  } catch {
    return null;
  }
}

/** Parses the time that a script wrote: seconds, milliseconds or a date. Returns milliseconds. */
export function parseStateTime(value: unknown): number | null {
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) return null;
    return value < SECONDS_BELOW ? value * 1000 : value;
  }
  if (typeof value !== 'string' || value.trim() === '') return null;
  const date = Date.parse(value);
  return Number.isNaN(date) ? parseStateTime(Number(value)) : date;
}

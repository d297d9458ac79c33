import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/isRecord';
import type { Stop } from '../../shared/lifecycle';
import { documentKey } from './documents';

const SECONDS_BELOW = 1e12;
const LOOK_MS = 2000;

interface Follower {
  readonly key: string;
  readonly tell: (isBusy: boolean) => void;
  wasBusy: boolean;
}

/**
 * In which documents of one CAD program a run of the agent works. Its scripts say so in a file of their chat;
 * one that was left behind stops counting after `maxAgeMs`.
 */
export class AgentWork {
  readonly #followers = new Set<Follower>();
  #timer: NodeJS.Timeout | undefined;
  #looking = false;

  constructor(
    private readonly home: string,
    private readonly stateFileName: string,
    private readonly maxAgeMs = 90_000,
  ) {}

  async isBusy(path: string): Promise<boolean> {
    return (await this.#busyDocuments()).has(documentKey(path));
  }

  /** Tells at each change. However many documents are followed, the chats are read once each time. */
  follow(path: string, tell: (isBusy: boolean) => void): Stop {
    const follower: Follower = { key: documentKey(path), tell, wasBusy: false };
    this.#followers.add(follower);
    this.#timer ??= setInterval(() => void this.look(), LOOK_MS).unref();
    return () => {
      this.#followers.delete(follower);
      if (this.#followers.size > 0) return;
      clearInterval(this.#timer);
      this.#timer = undefined;
    };
  }

  /** Done by itself every two seconds. */
  async look(): Promise<void> {
    if (this.#looking) return;
    this.#looking = true;
    const busy = await this.#busyDocuments().finally(() => {
      this.#looking = false;
    });
    for (const follower of [...this.#followers]) {
      const isBusy = busy.has(follower.key);
      if (isBusy === follower.wasBusy) continue;
      follower.wasBusy = isBusy;
      follower.tell(isBusy);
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
    // A run that names no time was at work when it wrote the file: one that was left behind must not count for good.
    const at = parseStateTime(time) ?? (await stat(path)).mtimeMs;
    return { busy: Boolean(busy), time: at, documents: [document_path, project] };
  } catch {
    return null;
  }
}

/** The scripts write seconds, milliseconds or a date. */
export function parseStateTime(value: unknown): number | null {
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) return null;
    return value < SECONDS_BELOW ? value * 1000 : value;
  }
  if (typeof value !== 'string' || value.trim() === '') return null;
  const date = Date.parse(value);
  return Number.isNaN(date) ? parseStateTime(Number(value)) : date;
}

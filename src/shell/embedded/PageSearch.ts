import type { FindWay, Found } from '../../shared/guestWire';
import type { GuestWorld, PageSessions } from './PageSessions';

interface SearchedFrame {
  readonly world: GuestWorld;
  readonly count: number;
  /** Index of the first match below the top of the visible area. */
  readonly firstVisible: number;
}

/** Time in ms after which a frame that doesn't respond is skipped. */
const PATIENCE_MS = 2000;

/** Searches all frames of a web page. */
export class PageSearch {
  #frames: readonly SearchedFrame[] = [];
  /** Index of the active match among the matches of all frames. */
  #active = 0;
  #turn: Promise<unknown> = Promise.resolve();

  constructor(private readonly sessions: PageSessions) {}

  /** Finds a text, or moves to another match. Searches run one after the other. */
  find(text: string, way: FindWay): Promise<Found> {
    const found = this.#turn.then(() => this.#find(text, way));
    this.#turn = found.catch(() => {});
    return found;
  }

  async #find(text: string, way: FindWay): Promise<Found> {
    const worlds = this.sessions.frameWorlds();
    const searched = this.#frames.map(({ world }) => world);
    // Frames may have been added, loaded again or removed since the last search.
    const isStale = searched.length !== worlds.length || searched.some((world) => !worlds.includes(world));
    if (way === 'anew' || isStale) {
      this.#frames = await Promise.all(worlds.map((world) => this.#search(text, world)));
      this.#active = this.#frames.find(({ count }) => count > 0)?.firstVisible ?? 0;
    } else this.#active += way === 'next' ? 1 : -1;

    const count = this.#frames.reduce((sum, frame) => sum + frame.count, 0);
    if (count === 0) return { active: 0, count };
    this.#active = (this.#active + count) % count;
    let before = 0;
    for (const frame of this.#frames) {
      const at = this.#active - before;
      const isHere = at >= 0 && at < frame.count;
      if (frame.count > 0) await inTime(this.sessions.guest('activate', [isHere ? at : null], frame.world));
      before += frame.count;
    }
    return { active: this.#active + 1, count };
  }

  async #search(text: string, world: GuestWorld): Promise<SearchedFrame> {
    const matches = await inTime(this.sessions.guest('search', [text], world));
    return { world, ...(matches ?? { count: 0, firstVisible: 0 }) };
  }
}

/** Returns null if the frame doesn't respond in time or was removed. */
async function inTime<Result>(response: Promise<Result | null>): Promise<Result | null> {
  let timer: NodeJS.Timeout | undefined;
  const timeout = new Promise<null>((resolve) => {
    timer = setTimeout(resolve, PATIENCE_MS, null);
  });
  const first = await Promise.race([response.catch(() => null), timeout]);
  clearTimeout(timer);
  return first;
}

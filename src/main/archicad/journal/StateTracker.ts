import { withArchicadLock } from '../bridge';
import type { ChangeSet } from './ChangeLog';
import {
  captureState,
  changesBetween,
  ownersOf,
  readStamps,
  releaseState,
  type Stamps,
} from './elementStates';

type Source = ChangeSet['source'];
type Changes = Pick<ChangeSet, 'added' | 'modified' | 'deleted'>;

export interface FoundChanges extends Changes {
  /**
   * Elements that now have their first stamp, but whose change was logged earlier, grouped by who made it.
   */
  readonly late: ReadonlyMap<Source, readonly string[]>;
  /** Added and modified elements that have no stamp yet. */
  readonly unstamped: readonly string[];
}

/**
 * Finds all changes by comparing the elements with a state that Archicad has stored earlier. Their
 * modification stamps also reveal changes that this comparison misses.
 */
export class StateTracker {
  /**
   * Who changed the elements that had no stamp at the time, keyed by GUID. Their first stamp is then not
   * mistaken for another change.
   */
  readonly #unstamped = new Map<string, Source>();
  #ended = false;

  private constructor(
    readonly port: number,
    private base: string,
    private stamps: Stamps | null,
  ) {}

  /** Rejects if Archicad can't store the state of its elements. */
  static begin(port: number): Promise<StateTracker> {
    return withArchicadLock(port, async () => {
      const base = await captureState(port);
      return new StateTracker(port, base, await readStamps(port));
    });
  }

  /**
   * Returns null if the tracker has ended in the meantime. After a failure, the next comparison starts from
   * the same state.
   */
  compare(isWaitedFor: boolean): Promise<FoundChanges | null> {
    const compare = async () => {
      if (this.#ended) return null;
      const now = await captureState(this.port);
      const changes = await changesBetween(this.port, this.base, now).catch(async (error: unknown) => {
        await releaseState(this.port, now);
        throw error;
      });
      if (this.#ended) {
        await releaseState(this.port, now);
        return null;
      }
      const last = this.base;
      this.base = now;
      await releaseState(this.port, last);

      const fresh = await readStamps(this.port);
      const { late, ...found } = addStampedChanges(changes, this.stamps, fresh, this.#unstamped);
      const touched = new Set([...found.added, ...found.modified]);
      const owners = new Set(await ownersOf(this.port, [...touched]));
      const modified = [...found.modified, ...[...owners].filter((guid) => !touched.has(guid))];
      this.#keep(fresh);
      const unstamped = [...found.added, ...modified].filter((guid) => !fresh?.get(guid));
      return this.#ended ? null : { ...found, modified, late, unstamped };
    };
    return withArchicadLock(this.port, compare, isWaitedFor ? 'high' : 'normal');
  }

  /** Records who changed elements that have no stamp yet. */
  attribute(unstamped: readonly string[], source: Source): void {
    for (const guid of unstamped) this.#unstamped.set(guid, source);
  }

  async end(): Promise<void> {
    if (this.#ended) return;
    this.#ended = true;
    await releaseState(this.port, this.base);
  }

  #keep(fresh: Stamps | null): void {
    if (!fresh) return;
    const missing = new Map<string, string>();
    for (const [guid, stamp] of fresh) {
      const last = stamp === '' && this.stamps?.get(guid);
      if (last) missing.set(guid, last);
    }
    // The map is only copied if necessary, because a large project has too many stamps to copy them after
    // every edit.
    this.stamps = missing.size > 0 ? new Map([...fresh, ...missing]) : fresh;
    for (const guid of this.#unstamped.keys()) if (fresh.get(guid)) this.#unstamped.delete(guid);
  }
}

/** Adds changes to the reported ones that only the stamps reveal. */
export function addStampedChanges(
  reported: Changes,
  before: Stamps | null,
  now: Stamps | null,
  unstamped: ReadonlyMap<string, Source>,
): Changes & Pick<FoundChanges, 'late'> {
  const late = new Map<Source, string[]>();
  if (!before || !now) return { ...reported, late };
  const known = new Set([...reported.added, ...reported.modified, ...reported.deleted]);
  const added = [...reported.added];
  const modified = [...reported.modified];
  for (const [guid, stamp] of now) {
    const last = before.get(guid);
    if (known.has(guid) || (last !== undefined && (last === '' || stamp === '' || last === stamp))) continue;
    const source = unstamped.get(guid);
    if (!source) (last === undefined ? added : modified).push(guid);
    else if (!late.get(source)?.push(guid)) late.set(source, [guid]);
  }
  const deleted = [...before.keys()].filter((guid) => !known.has(guid) && !now.has(guid));
  return { added, modified, deleted: [...reported.deleted, ...deleted], late };
}

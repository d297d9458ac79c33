import type { ModelPatch } from '../../shared/cad/live';
import type { ShellPage } from '../../shell/shell';
import type { Changes } from './ChangedIds';

/**
 * Tracks which elements of a document have changed, and which of these changes each page shows in 3D. Points
 * in time are numbers that increase with each recorded change, starting from 0.
 */
export class ModelChanges<Id> {
  #now = 0;
  readonly #elements = new Map<Id, { readonly at: number; readonly isDeleted: boolean }>();
  /**
   * Point in time up to which the export contains all changes. `#patchedAt` is the same for the export
   * together with its patches.
   */
  #exportedAt = 0;
  #patchedAt = 0;
  #last: { readonly since: number; readonly patch: ModelPatch } | null = null;
  readonly #shown = new WeakMap<ShellPage, number>();

  get now(): number {
    return this.#now;
  }

  get hasUnpatched(): boolean {
    return this.#now > this.#patchedAt;
  }

  note(changed: readonly Id[], deleted: readonly Id[]): void {
    if (changed.length + deleted.length === 0) return;
    this.#now += 1;
    for (const id of changed) this.#elements.set(id, { at: this.#now, isDeleted: false });
    for (const id of deleted) this.#elements.set(id, { at: this.#now, isDeleted: true });
  }

  /**
   * Records that a page has begun to watch. It loads the model afterwards, with all patches made so far.
   * Later loads are not recorded, because other parts of the page may load the model as well. At worst, a
   * patch then contains what the page already shows.
   */
  noteViewer(page: ShellPage): void {
    if (!this.#shown.has(page)) this.#shown.set(page, this.#patchedAt);
  }

  /**
   * Returns the changes that the page doesn't show yet. Without a page, these are the changes since the last
   * patch.
   */
  missingFrom(page: ShellPage | null): Changes<Id> {
    const since = this.#since(page);
    const lacked = [...this.#elements].filter(([, { at }]) => at > since);
    const idsWhere = (wanted: boolean) =>
      lacked.filter(([, { isDeleted }]) => isDeleted === wanted).map(([id]) => id);
    return { changed: idsWhere(false), deleted: idsWhere(true) };
  }

  /** Returns the last patch if it contains all changes that the page lacks, otherwise null. */
  patchFor(page: ShellPage): ModelPatch | null {
    const isEnough = this.#last !== null && this.#last.since <= this.#since(page) && !this.hasUnpatched;
    return isEnough ? (this.#last?.patch ?? null) : null;
  }

  /** Records a patch that contains all changes up to `at` that the page lacked. */
  notePatch(page: ShellPage | null, at: number, patch: ModelPatch): void {
    this.#last = { since: this.#since(page), patch };
    this.#patchedAt = at;
    if (page) this.noteShown(page, at);
  }

  noteShown(page: ShellPage, at: number): void {
    this.#shown.set(page, at);
  }

  /**
   * Records a new export. `at` is the time at which it began, because later changes may be missing from it.
   */
  noteExport(at: number): void {
    this.#exportedAt = at;
    this.#patchedAt = at;
    this.#last = null;
  }

  /** Records that the page was told to load the next export. */
  noteReload(page: ShellPage): void {
    this.#shown.delete(page);
  }

  /**
   * Returns the time from which a patch for the page has to start. It is never later than the last patch,
   * because all patches together must contain every change since the export.
   */
  #since(page: ShellPage | null): number {
    const shown = page ? (this.#shown.get(page) ?? this.#exportedAt) : this.#patchedAt;
    return Math.min(shown, this.#patchedAt);
  }
}

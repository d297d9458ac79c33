import type { ModelPatch } from '../../shared/cad/live';
import type { ShellPage } from '../../shell/shell';
import type { Changes } from './ChangedIds';

/**
 * Which elements of a document have changed, and how much of that each page shows in 3D. Moments are counted by
 * the notes of changes, from 0 when nothing was noted yet.
 */
export class ModelChanges<Id> {
  #now = 0;
  readonly #elements = new Map<Id, { readonly at: number; readonly isGone: boolean }>();
  /** What the export shows, and the export with its patches. */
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
    for (const id of changed) this.#elements.set(id, { at: this.#now, isGone: false });
    for (const id of deleted) this.#elements.set(id, { at: this.#now, isGone: true });
  }

  /**
   * A page that begins to watch gets its model after this, with all that is patched by now. Something else on the
   * page may load the model, too, so loading it again proves nothing: at worst a patch says what is shown already.
   */
  noteViewer(page: ShellPage): void {
    if (!this.#shown.has(page)) this.#shown.set(page, this.#patchedAt);
  }

  /** Null for whoever is about to load the export with its patches, here and below. */
  lackedBy(page: ShellPage | null): Changes<Id> {
    const since = this.#since(page);
    const lacked = [...this.#elements].filter(([, { at }]) => at > since);
    const those = (wanted: boolean) => lacked.filter(([, { isGone }]) => isGone === wanted).map(([id]) => id);
    return { changed: those(false), deleted: those(true) };
  }

  /** The last patch, when it has all that the page lacks. */
  patchFor(page: ShellPage): ModelPatch | null {
    const isEnough = this.#last !== null && this.#last.since <= this.#since(page) && !this.hasUnpatched;
    return isEnough ? (this.#last?.patch ?? null) : null;
  }

  /** The page has got it: with all that it lacked at that moment. */
  notePatch(page: ShellPage | null, at: number, patch: ModelPatch): void {
    this.#last = { since: this.#since(page), patch };
    this.#patchedAt = at;
    if (page) this.noteShown(page, at);
  }

  noteShown(page: ShellPage, at: number): void {
    this.#shown.set(page, at);
  }

  /** `at` is when the export began: what changed later may be in it or not. */
  noteExport(at: number): void {
    this.#exportedAt = at;
    this.#patchedAt = at;
    this.#last = null;
  }

  /** It was told to load the next export. */
  noteReload(page: ShellPage): void {
    this.#shown.delete(page);
  }

  /** Never later than the last patch: the patches together must have all that the export has not. */
  #since(page: ShellPage | null): number {
    const shown = page ? (this.#shown.get(page) ?? this.#exportedAt) : this.#patchedAt;
    return Math.min(shown, this.#patchedAt);
  }
}

import type { ModelPatch } from '../../../shared/cad/live';
import type { ShellPage } from '../../../shell/shell';
import type { Changes } from './ChangedIds';

/**
 * Knows which changes of a document the 3D model on each page lacks. The version of a model is the number of
 * changes that it contains: a page that shows version 5 lacks the sixth change and all later ones.
 *
 * Pages load an export of the whole model, and after that a patch for each group of changes. A page that
 * opens the document later loads the export with all its patches.
 */
export class ModelChanges<Id> {
  #version = 0;
  /** Latest change of each element. */
  readonly #elements = new Map<Id, { readonly version: number; readonly isDeleted: boolean }>();
  #exportedVersion = 0;
  /** Version of the export together with its patches. */
  #patchedVersion = 0;
  /** The latest patch, and the version to which it can be applied. */
  #lastPatch: { readonly base: number; readonly patch: ModelPatch } | null = null;
  readonly #shownVersions = new WeakMap<ShellPage, number>();

  /** Version of the document itself. */
  get version(): number {
    return this.#version;
  }

  get hasUnpatched(): boolean {
    return this.#version > this.#patchedVersion;
  }

  note(changed: readonly Id[], deleted: readonly Id[]): void {
    if (changed.length + deleted.length === 0) return;
    this.#version += 1;
    for (const id of changed) this.#elements.set(id, { version: this.#version, isDeleted: false });
    for (const id of deleted) this.#elements.set(id, { version: this.#version, isDeleted: true });
  }

  /**
   * Records that a page has begun to watch. It loads the model afterwards, with all patches made so far.
   * Later loads are not recorded, because other parts of the page may load the model as well. At worst, a
   * patch then contains what the page already shows.
   */
  noteViewer(page: ShellPage): void {
    if (!this.#shownVersions.has(page)) this.#shownVersions.set(page, this.#patchedVersion);
  }

  /**
   * Returns the changes that the next patch for a page has to contain. `page` is null for a patch that only
   * brings the export up to date.
   */
  missingFrom(page: ShellPage | null): Changes<Id> {
    const base = this.#baseFor(page);
    const missing = [...this.#elements].filter(([, { version }]) => version > base);
    const idsWhere = (wanted: boolean) =>
      missing.filter(([, { isDeleted }]) => isDeleted === wanted).map(([id]) => id);
    return { changed: idsWhere(false), deleted: idsWhere(true) };
  }

  /**
   * Returns the latest patch if it brings the page up to date, as when several pages show the model.
   * Otherwise returns null, and a new patch has to be made.
   */
  reusePatch(page: ShellPage): ModelPatch | null {
    const last = this.#lastPatch;
    if (!last || last.base > this.#baseFor(page) || this.hasUnpatched) return null;
    this.#shownVersions.set(page, this.#version);
    return last.patch;
  }

  /** Records a patch with the changes that `missingFrom` returned for the page at the given version. */
  notePatch(page: ShellPage | null, version: number, patch: ModelPatch): void {
    this.#lastPatch = { base: this.#baseFor(page), patch };
    this.#patchedVersion = version;
    if (page) this.#shownVersions.set(page, version);
  }

  /**
   * Records a new export. `version` is the one at which the export began, because later changes may be
   * missing from it.
   */
  noteExport(version: number): void {
    this.#exportedVersion = version;
    this.#patchedVersion = version;
    this.#lastPatch = null;
  }

  /** Records that the page was told to load the next export. */
  noteReload(page: ShellPage): void {
    this.#shownVersions.delete(page);
  }

  /**
   * Returns the version to which the next patch for a page is applied. It is never later than the last patch,
   * because all patches together must contain every change since the export.
   */
  #baseFor(page: ShellPage | null): number {
    if (!page) return this.#patchedVersion;
    return Math.min(this.#shownVersions.get(page) ?? this.#exportedVersion, this.#patchedVersion);
  }
}

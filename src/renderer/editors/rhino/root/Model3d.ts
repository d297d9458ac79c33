import { createStore } from 'zustand/vanilla';
import type { ModelPatch } from '../../../../shared/cad/live';
import { covers, sessionOf } from '../../../../shared/cad/revision';
import type { ReadonlyStore } from '../../../kit/readonlyStore';
import { loadFile } from '../../../models/viewer/loadFile';
import type { ViewerLoadState } from '../../../models/viewer/ViewerLoadState';
import type { RhinoDocStore } from '../editorTypes';
import { DrawnModel } from '../scene/DrawnModel';
import { isSameUnit } from '../scene/frame';

interface Model3dLoad {
  readonly state: ViewerLoadState<DrawnModel>;
  /** Why the model differs from the document in Rhino, or null. */
  readonly warning: string | null;
}

/** The 3D model of a tab. It stays visible until the next one has been loaded. */
export class Model3d {
  readonly #load = createStore<Model3dLoad>(() => ({ state: { phase: 'preparing' }, warning: null }));
  #drawn: DrawnModel | null = null;
  /** Revision from which the model was exported. Null for the model of the saved file. */
  #revision: string | null = null;
  /** Revision in which objects last got another colour from their layer. Patches don't recolour the model. */
  #recoloredAt: string | null = null;
  /**
   * Length in metres of the document's unit when the model was last exported again. It isn't exported once more for
   * the same unit, even if its file names another one.
   */
  #exportedUnit: number | null = null;

  /** `onDrawn` is called after every change of the model. */
  constructor(
    private readonly store: RhinoDocStore,
    private readonly onDrawn: () => void,
  ) {}

  get load(): ReadonlyStore<Model3dLoad> {
    return this.#load;
  }

  get warning(): string | null {
    return this.#load.getState().warning;
  }

  get drawn(): DrawnModel | null {
    return this.#drawn;
  }

  /** Session of Rhino that exported the model, or null. */
  get session(): string | null {
    return sessionOf(this.#revision);
  }

  /** Whether the document's unit has changed since the model was loaded. */
  get isInOtherUnit(): boolean {
    const unit = this.store.getState().catalog?.unit_scale_m;
    return Boolean(
      this.#drawn && unit && unit !== this.#exportedUnit && !isSameUnit(this.#drawn.frame.scale, unit),
    );
  }

  /**
   * Whether the model comes from another session, has old colours, or is in another unit. Rhino can only patch
   * models that its current session has exported.
   */
  get isStale(): boolean {
    const { session } = this;
    if (this.isInOtherUnit || session !== sessionOf(this.store.getState().revision)) return true;
    return (
      session !== null &&
      session === sessionOf(this.#recoloredAt) &&
      !covers(this.#revision, this.#recoloredAt)
    );
  }

  noteRecolored(revision: string | null): void {
    this.#recoloredAt = revision;
  }

  setWarning(warning: string | null): void {
    this.#load.setState({ warning });
  }

  showPreparing(): void {
    this.#load.setState({ state: { phase: 'preparing' } });
  }

  /** Ends the loading state if there is a model to show. */
  showDrawn(): void {
    if (this.#drawn) this.#load.setState({ state: { phase: 'ready', model: this.#drawn } });
  }

  /** Loads the model. With `force`, it is exported again. */
  async read(
    signal: AbortSignal,
    { force, isQuiet }: { readonly force: boolean; readonly isQuiet: boolean },
  ): Promise<void> {
    const setState = (state: ViewerLoadState<DrawnModel>) => {
      if (!signal.aborted) this.#load.setState({ state });
    };
    const { src, catalog } = this.store.getState();
    const isExport = force || this.isInOtherUnit;
    let exportedFrom: string | null = null;
    const end = await loadFile<DrawnModel>(
      src,
      {
        missingReader: (extension) => `No reader for .${extension} files`,
        refusalOf: (_bytes, { revision = null, warning = '' }) => {
          // Rhino has exported no model, and the one from the saved file is already shown.
          const isShown =
            this.#drawn !== null && this.#revision === null && revision === null && warning !== '';
          return isShown ? { phase: 'error', error: warning } : null;
        },
        show: async (model, { revision = null, patches = [], warning = null }, build) => {
          const next = await DrawnModel.build(model, patches, { ...build, signal });
          exportedFrom = revision;
          this.setWarning(warning);
          return next;
        },
      },
      { signal, tell: isQuiet ? () => {} : setState, force: isExport },
    );
    if (signal.aborted) {
      if (end.phase === 'ready') end.model.dispose();
    } else if (end.phase === 'ready') {
      const last = this.#drawn;
      this.#drawn = end.model;
      this.#revision = exportedFrom;
      if (isExport) this.#exportedUnit = catalog?.unit_scale_m ?? null;
      this.onDrawn();
      last?.dispose();
      setState(end);
    } else if (this.#drawn) {
      const reason = end.phase === 'blocked' ? end.prepared.message : end.phase === 'error' && end.error;
      this.setWarning(reason || 'The 3D model could not be read.');
      this.showDrawn();
    } else setState(end);
  }

  /** Applies a patch. Returns what must be done if the model can't take it. */
  async patch(patch: ModelPatch): Promise<'needs load' | 'needs export' | null> {
    const outcome = await this.#drawn?.patch(patch);
    // Without a revision, the model is stale.
    if (outcome === 'needs load') this.#revision = null;
    this.onDrawn();
    return outcome === undefined || outcome === 'applied' ? null : outcome;
  }

  dispose(): void {
    this.#drawn?.dispose();
    this.#drawn = null;
  }
}

import { Group } from 'three';
import { createStore } from 'zustand/vanilla';
import type { ModelPatch } from '../../../shared/cad/live';
import { openAppName } from '../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { isAbort } from '../aborted';
import type { CameraPlace } from '../scene/ModelViewport';
import type { UnfinishedLoad, ViewerLoadState } from '../viewer/ViewerLoadState';
import { type LoadHostModelOptions, loadHostModel, type ShownHostModel } from './loadHostModel';
import type { PatchedSceneStats } from './PatchedScene';

export interface HostModelState {
  readonly load: ViewerLoadState<ShownHostModel>;
  /** Message about a new export that is being loaded while the last model is still shown. */
  readonly updating: string | null;
  /** Reason why the model couldn't be updated. */
  readonly updateError: string | null;
  /** Counter that increases whenever the elements of the model change. */
  readonly changes: number;
}

interface Run {
  readonly stop: AbortController;
  /** Patches that the new model lacks because they arrived after the core had exported it. */
  missed: ModelPatch[] | null;
}

const START = { load: { phase: 'preparing' }, updating: null, updateError: null } as const;

/**
 * Loads the 3D model of a document that is open in a CAD program, and updates it when the document changes.
 */
export class HostModel {
  readonly state = createStore<HostModelState>(() => ({ ...START, changes: 0 }));
  /** Object to draw. It stays the same when a new model replaces the last one. */
  readonly root = new Group();
  /** Camera position when the view was last closed. */
  cameraPlace: CameraPlace | null = null;
  /** Story filter that the camera was last fitted to, or null before the first time. */
  fittedStory: string | null = null;
  #run: Run | null = null;
  /** Resolves when the last patch or new model has been applied. They are applied one after the other. */
  #queue: Promise<unknown> = Promise.resolve();

  constructor(
    readonly src: string,
    readonly app: string,
    /** Value of the last request for a new export that was handled. */
    public refreshToken: number,
  ) {
    this.load();
  }

  get bytes(): number {
    return this.shown?.scene.bytes ?? 0;
  }

  get shown(): ShownHostModel | null {
    const { load } = this.state.getState();
    return load.phase === 'ready' ? load.model : null;
  }

  get isLoading(): boolean {
    return ['preparing', 'reading', 'parsing', 'merging'].includes(this.state.getState().load.phase);
  }

  /** Removes the current model and loads it again. */
  load(options: { readonly force?: boolean; readonly loadAnyway?: boolean } = {}): void {
    const run = this.#begin();
    this.#replace(null);
    void this.#load(run, options);
  }

  /** Loads the model again after a failure, which stays visible while the program is asked. */
  async tryAgain(): Promise<void> {
    if (this.state.getState().load.phase === 'blocked') await this.#load(this.#begin(), { isQuiet: true });
  }

  /** Loads the model again at the user's request, after a failure was shown. */
  retry(options?: { readonly force: boolean }): void {
    // An export that is still running would also be the response to the new request.
    if (!isHttpUrl(this.src)) dolva.models.cancelPrepare(this.src).catch(() => {});
    this.load(options);
  }

  /**
   * Loads a new export, unless a model is loading already: the editor then patches that model with later
   * changes.
   */
  reload(): void {
    if (!this.isLoading) this.retry({ force: true });
  }

  /** Exports the model again, and shows the last one until the new one is loaded. */
  async refresh(): Promise<void> {
    if (!this.shown) return;
    const run = this.#begin();
    const set = (state: Partial<HostModelState>) => {
      if (!run.stop.signal.aborted) this.state.setState(state);
    };
    set({ updating: `Updating the 3D model from ${openAppName(this.src, this.app)}…`, updateError: null });
    const tell = ({ phase }: UnfinishedLoad) => {
      if (phase === 'parsing') set({ updating: 'Updating the 3D model…' });
    };
    const end = await this.#read(run, { force: true, loadAnyway: true, inBackground: true, tell });
    if (end.phase === 'ready') return;
    const reason = end.phase === 'error' ? end.error : end.phase === 'blocked' && end.prepared.message;
    set({ updating: null, updateError: `The 3D view was not updated: ${reason || 'it can’t be shown'}` });
  }

  /**
   * Applies a change of the document, with ids as used in the model. Returns null if the model then lacks the
   * change: there is none, it has been replaced, or the new shapes can't be read.
   */
  applyPatch(patch: ModelPatch): Promise<PatchedSceneStats | null> {
    this.#run?.missed?.push(patch);
    return this.#enqueue(async () => {
      try {
        if (!this.shown) return null;
        const stats = await this.shown.patch(patch);
        this.state.setState(({ changes }) => ({ changes: changes + 1 }));
        return stats;
      } catch (error) {
        if (isAbort(error)) return null;
        throw error;
      }
    });
  }

  dispose(): void {
    this.#run?.stop.abort();
    this.#replace(null);
  }

  #begin(): Run {
    this.#run?.stop.abort();
    const run = { stop: new AbortController(), missed: null };
    this.#run = run;
    return run;
  }

  async #load(run: Run, { force = false, loadAnyway = false, isQuiet = false }): Promise<void> {
    const tell = (load: UnfinishedLoad) => {
      const isShown = !isQuiet || load.phase !== 'preparing';
      if (isShown && !run.stop.signal.aborted) this.state.setState({ load });
    };
    const end = await this.#read(run, { force, loadAnyway, inBackground: false, tell });
    if (end.phase !== 'ready') tell(end);
  }

  async #read(
    run: Run,
    options: Omit<LoadHostModelOptions, 'app' | 'signal' | 'onPrepared'>,
  ): Promise<ViewerLoadState<ShownHostModel>> {
    const { signal } = run.stop;
    const onPrepared = () => {
      run.missed = [];
    };
    const end = await loadHostModel(this.src, { ...options, app: this.app, signal, onPrepared });
    const missed = run.missed ?? [];
    // Patches that arrive from now on are queued after the new model.
    run.missed = null;
    if (end.phase !== 'ready') return end;
    return this.#enqueue(async () => {
      for (const patch of missed) if (!signal.aborted) await end.model.patch(patch).catch(console.error);
      if (signal.aborted) end.model.dispose();
      else this.#replace(end.model);
      return end;
    });
  }

  #enqueue<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.#queue.then(work);
    this.#queue = result.catch(() => {});
    return result;
  }

  /** Replaces the model in one step, so that no frame is drawn without a model or with hidden elements. */
  #replace(next: ShownHostModel | null): void {
    const last = this.shown;
    this.root.clear();
    if (next) {
      if (last) next.scene.lookLike(last.scene);
      this.root.add(next.scene.root);
    } else {
      this.fittedStory = null;
    }
    const load: HostModelState['load'] = next ? { phase: 'ready', model: next } : START.load;
    this.state.setState(({ changes }) => ({ ...START, load, changes: changes + 1 }));
    last?.dispose();
  }
}

import type { PrepareResult } from '../../../shared/records/models';
import type { BuildStage } from '../elements/ElementScene';
import type { LoadedModel } from './LoadedModel';

export interface LoadProgress {
  readonly done: number;
  readonly total: number;
}

/** The state while a model is built from its file. */
export interface BuildingState {
  readonly phase: 'parsing' | 'merging';
  readonly progress?: LoadProgress;
  readonly stage?: BuildStage;
  /** Whether the view shows a part of the model already. */
  readonly hasPreview?: boolean;
}

/** The state of a 3D view that loads a model. `prepared` is the core's result for the file. */
export type ViewerLoadState<Shown = LoadedModel> =
  | { readonly phase: 'preparing' | 'reading' }
  | { readonly phase: 'blocked'; readonly prepared: PrepareResult }
  | { readonly phase: 'error'; readonly error: string; readonly prepared?: PrepareResult }
  /** The user is asked whether to load a large file. */
  | { readonly phase: 'confirm'; readonly bytes: number }
  | BuildingState
  | { readonly phase: 'ready'; readonly model: Shown };

/** Any state without a model. */
export type UnfinishedLoad = ViewerLoadState<never>;

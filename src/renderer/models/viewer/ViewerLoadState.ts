import type { PrepareResult } from '../../../shared/records/models';
import type { BuildStage } from '../elements/ElementScene';
import type { LoadedModel } from './LoadedModel';

export interface LoadProgress {
  readonly done: number;
  readonly total: number;
}

/** How far a 3D view is with its model. `prepared` is what the core made of the file. */
export type ViewerLoadState<Shown = LoadedModel> =
  | { readonly phase: 'preparing' | 'reading' }
  | { readonly phase: 'blocked'; readonly prepared: PrepareResult }
  | { readonly phase: 'error'; readonly error: string; readonly prepared?: PrepareResult }
  /** Asks before it loads a large file. */
  | { readonly phase: 'confirm'; readonly bytes: number }
  | { readonly phase: 'parsing'; readonly progress?: LoadProgress }
  | { readonly phase: 'merging'; readonly progress?: LoadProgress; readonly stage?: BuildStage }
  | { readonly phase: 'ready'; readonly model: Shown };

/** Before the end, or in place of a model. */
export type UnfinishedLoad = ViewerLoadState<never>;

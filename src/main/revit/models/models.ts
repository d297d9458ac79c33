import type { Revit3DPatchResult } from '../../../shared/cad/revit/link';
import type { PrepareResult } from '../../../shared/records/models';
import type { ShellPage } from '../../../shell/shell';
import { DocumentMap } from '../../cad/DocumentMap';
import { ModelChanges } from '../../cad/live/ModelChanges';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import { createTaskQueue, type TaskQueue } from '../../taskQueue';
import type { RevitBridge } from '../bridge';
import type { RevitFacts } from '../facts';
import type { RevitOpener } from '../opening/opener';
import type { RevitPlans } from '../plan/plans';
import { patchModel } from './patchModel';
import { prepareModel } from './prepareModel';
import { RevitModelFiles } from './RevitModelFiles';

/** State of the 3D model of one document. */
export interface Model {
  /** Path of the document. */
  readonly path: string;
  readonly files: RevitModelFiles;
  readonly changes: ModelChanges<number>;
  /** Whether patches no longer suffice, so that the model must be exported again. */
  needsExport: boolean;
  /** Queue for tasks during which the export and its patches must not change. */
  readonly queue: TaskQueue;
  /**
   * Queue for requests of the whole model, so that the user's and the agent's don't export into the same folder
   * at the same time.
   */
  readonly preparations: TaskQueue;
}

interface ModelParts {
  readonly bridge: RevitBridge;
  readonly opener: Pick<RevitOpener, 'openRevitDocument'>;
  readonly plans: Pick<RevitPlans, 'currentRevitRevision'>;
}

/** Exports 3D models from Revit, and patches with later changes. */
export interface RevitModels {
  prepareRevit3D(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
    ofAgent?: boolean,
  ): Promise<PrepareResult>;
  /** Must be called when a page begins to watch the document, before it loads the model. */
  noteRevit3DViewer(path: string, page: ShellPage): void;
  noteRevit3DChanges(path: string, changed: readonly number[], deleted: readonly number[]): void;
  /** Returns all changes that the page hasn't received yet, even if another page had them exported. */
  patchRevit3D(path: string, page: ShellPage): Promise<Revit3DPatchResult>;
}

export function createRevitModels({ home }: Pick<RevitFacts, 'home'>, parts: ModelParts): RevitModels {
  const models = new DocumentMap<Model>();
  const modelOf = (path: string): Model => {
    const known = models.get(path);
    if (known) return known;
    const files = new RevitModelFiles(path, home);
    const model: Model = {
      path,
      files,
      changes: new ModelChanges<number>(),
      needsExport: false,
      queue: createTaskQueue(),
      preparations: createTaskQueue(),
    };
    models.set(path, model);
    return model;
  };

  return {
    prepareRevit3D(path, progress, signal, force, ofAgent = false) {
      const model = modelOf(path);
      return model.preparations(() => prepareModel(model, { progress, signal, force, ofAgent }, parts));
    },
    noteRevit3DViewer: (path, page) => modelOf(path).changes.noteViewer(page),
    noteRevit3DChanges: (path, changed, deleted) => modelOf(path).changes.note(changed, deleted),
    patchRevit3D(path, page) {
      const model = modelOf(path);
      return model.queue(() => patchModel(model, page, parts.bridge));
    },
  };
}

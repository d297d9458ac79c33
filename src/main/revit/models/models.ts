import { DocumentMap } from '../../cad/DocumentMap';
import { ModelChanges } from '../../cad/live/ModelChanges';
import { createTaskQueue } from '../../taskQueue';
import type { RevitBridge, RevitFacts, RevitModels, RevitOpener, RevitPlans } from '../parts';
import type { Model } from './model';
import { patchModel } from './patchModel';
import { prepareModel } from './prepareModel';
import { RevitModelFiles } from './RevitModelFiles';

interface ModelParts {
  readonly bridge: RevitBridge;
  readonly opener: Pick<RevitOpener, 'openRevitDocument'>;
  readonly plans: Pick<RevitPlans, 'currentRevitRevision'>;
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

import { reasonOf } from '../../../node/reasonOf';
import type { RhinoPackage, RhinoPackageAnswer } from '../../../shared/cad/rhino/document';
import type { Rhino3DPatchResult } from '../../../shared/cad/rhino/link';
import type { PrepareResult } from '../../../shared/records/models';
import { kindAt } from '../../../shell/kindAt';
import type { ShellPage } from '../../../shell/shell';
import { DocumentMap } from '../../cad/DocumentMap';
import { ModelChanges } from '../../cad/live/ModelChanges';
import { cancelledResult, type PrepareProgressListener } from '../../cad/prepareRequest';
import { createTaskQueue } from '../../taskQueue';
import type { RhinoBridge } from '../bridge';
import { rhinoRevision } from '../changes';
import type { RhinoFacts } from '../facts';
import { type LiveModel, patchLiveModel, prepareLiveModel } from './liveModel';
import { readLivePackage } from './livePackage';
import { RhinoModelFiles } from './RhinoModelFiles';
import { type ReadRhinoFile, SavedModels } from './SavedModels';
import { type AskRhino, waitUntilFree } from './waitUntilFree';

const OFFLINE = { status: 'offline', message: 'The document is not open in Rhino.' } as const;

/** Reads documents, and later changes to them, from a running Rhino or from the saved file. */
export interface RhinoModels {
  prepareRhino3D(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
  ): Promise<PrepareResult>;
  readRhinoPackage(path: string): Promise<RhinoPackageAnswer>;
  /** Reads a document for a viewer, which then requests the 3D model. A file is read only once for both. */
  readRhinoPackageToView(path: string, progress: PrepareProgressListener): Promise<RhinoPackageAnswer>;
  /** Must be called when a page begins to watch the document, before it loads the 3D model. */
  noteRhino3DViewer(path: string, page: ShellPage): void;
  noteRhino3DChanges(path: string, changed: readonly string[], deleted: readonly string[]): void;
  /** Returns all changes since the page last received a patch or the model. */
  patchRhino3D(path: string, page: ShellPage): Promise<Rhino3DPatchResult>;
}

export function createRhinoModels(
  { home }: Pick<RhinoFacts, 'home'>,
  bridge: Pick<RhinoBridge, 'documents' | 'inRhino'>,
  readFile?: ReadRhinoFile,
): RhinoModels {
  const savedModels = new SavedModels(home, readFile);
  const models = new DocumentMap<LiveModel>();
  const modelOf = (path: string): LiveModel => {
    const known = models.get(path);
    if (known) return known;
    const changes = new ModelChanges<string>();
    const { inRhino } = bridge;
    const model = {
      path,
      files: new RhinoModelFiles(path, home),
      changes,
      queue: createTaskQueue(),
      inRhino,
    };
    models.set(path, model);
    return model;
  };

  /** Returns null if no Rhino with a compatible plugin has the document open. */
  const currentHolder = async (path: string) => {
    const held = await bridge.documents.find(path);
    return held.status === 'open' && !held.holder.instance.outdated ? held.holder : null;
  };

  const readPackage = async (
    path: string,
    readSaved: (path: string) => Promise<RhinoPackage>,
    ask?: AskRhino,
  ): Promise<RhinoPackageAnswer> => {
    try {
      const holder = await currentHolder(path);
      if (holder) {
        const revision = rhinoRevision(holder.document);
        return { status: 'ready', package: { revision, ...(await readLivePackage(bridge, path, ask)) } };
      }
      if ((await kindAt(path)) !== 'file')
        return { status: 'failed', message: 'The file is not on this machine.' };
      return { status: 'ready', package: await readSaved(path) };
    } catch (error) {
      return { status: 'failed', message: `Could not read this Rhino file: ${reasonOf(error)}` };
    }
  };

  return {
    async prepareRhino3D(path, progress, signal, force): Promise<PrepareResult> {
      const failed = (message: string) => ({ status: 'failed', app: 'rhino', message, path });
      const holder = await currentHolder(path);
      let problem: string | null = null;
      if (holder) {
        const model = modelOf(path);
        try {
          return await model.queue(() => prepareLiveModel(model, holder, { path, progress, signal, force }));
        } catch (error) {
          if (signal.aborted) return cancelledResult(path, 'rhino');
          problem = reasonOf(error);
          if ((await kindAt(path)) === null) return failed(problem);
        }
      }
      try {
        const saved = await savedModels.prepare(path, progress, signal);
        if (problem === null) return saved;
        const warning = `Showing the saved file, since Rhino gave no 3D model: ${problem}`;
        return { ...saved, warning: [warning, saved.warning].filter(Boolean).join(' ') };
      } catch (error) {
        if (signal.aborted) return cancelledResult(path, 'rhino');
        return failed(`Could not read this Rhino file: ${reasonOf(error)}`);
      }
    },
    readRhinoPackage: (path) => readPackage(path, (file) => savedModels.readPackage(file)),
    readRhinoPackageToView: (path, progress) =>
      readPackage(path, (file) => savedModels.readPackageToView(file, progress), waitUntilFree({ progress })),

    noteRhino3DViewer: (path, page) => modelOf(path).changes.noteViewer(page),
    noteRhino3DChanges: (path, changed, deleted) => modelOf(path).changes.note(changed, deleted),
    patchRhino3D(path, page) {
      const model = modelOf(path);
      return model.queue(async () => {
        const { changed, deleted } = model.changes.missingFrom(page);
        if (changed.length + deleted.length === 0) return { status: 'none' };
        const holder = await currentHolder(model.path);
        return holder ? patchLiveModel(model, holder, page) : OFFLINE;
      });
    },
  };
}

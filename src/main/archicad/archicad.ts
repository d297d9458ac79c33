import type { ArchicadStepOptions } from '../../shared/cad/archicad/operations';
import { documentPaths, limitOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { IndexAdapter } from '../modelIndex/session';
import { type ArchicadCalls, createArchicadCalls } from './calls';
import { type ArchicadEditing, createArchicadEditing } from './edits/edits';
import type { ArchicadFacts } from './facts';
import { createArchicadIndexAdapter } from './indexing/indexAdapter';
import { type ArchicadInstances, createArchicadInstances } from './instances';
import { type ArchicadJournals, createArchicadJournals } from './journal/journals';
import { type ArchicadLive, createArchicadLive } from './live/live';
import { type ArchicadModels, createArchicadModels } from './models/models';
import { createArchicadSurfaces } from './models/surfaces/surfaces';
import { type ArchicadOpener, createArchicadOpener } from './opening/opener';
import { type ArchicadPlans, createArchicadPlans } from './plan/plans';
import { type ArchicadPlugin, createArchicadPlugin } from './plugin/plugin';

/** The link to running instances of Archicad and to Dolva's add-on. */
export interface Archicad
  extends ArchicadModels,
    Pick<ArchicadInstances, 'showInArchicad'>,
    Pick<ArchicadOpener, 'cancelArchicadOpen'>,
    Pick<ArchicadPlans, 'prepareArchicadPlan' | 'cancelArchicadPlan'> {
  readonly handlers: HandlersOf<'archicad'>;
  readonly plugin: ArchicadPlugin;
  /** Reads projects for the search index. */
  readonly indexAdapter: IndexAdapter;
  /** Stops following all projects. */
  stop(): Promise<void>;
}

/** Creates the parts of the link. All of them take absolute paths: the handlers resolve those of pages. */
export function createArchicad(facts: ArchicadFacts): Archicad {
  const instances = createArchicadInstances(facts);
  const journals = createArchicadJournals(facts, instances);
  const opener = createArchicadOpener(facts, { instances, journals });
  const plans = createArchicadPlans(facts, { instances, opener, journals });
  const live = createArchicadLive({ journals, plans });
  const edits = createArchicadEditing(facts, { instances, journals, plans, live });
  const calls = createArchicadCalls(instances);
  const surfaces = createArchicadSurfaces(facts);
  const models = createArchicadModels(facts, { instances, opener, journals, live, surfaces });
  return {
    prepareArchicadModel: models.prepareArchicadModel,
    cancelArchicadOpen: opener.cancelArchicadOpen,
    showInArchicad: instances.showInArchicad,
    prepareArchicadPlan: plans.prepareArchicadPlan,
    cancelArchicadPlan: plans.cancelArchicadPlan,
    plugin: createArchicadPlugin(facts, instances),
    indexAdapter: createArchicadIndexAdapter(facts, { instances, journals, opener, live }),
    stop: live.stopAllArchicadWatches,
    handlers: archicadHandlers({ ...instances, ...journals, ...plans, ...live, ...edits, ...calls }, facts),
  };
}

type ServingParts = Pick<ArchicadInstances, 'archicadDocuments'> &
  Pick<ArchicadJournals, 'readJournalTail'> &
  Pick<ArchicadPlans, 'readArchicadViewDatabase'> &
  Pick<ArchicadLive, 'watchArchicadProject' | 'unwatchArchicadProject'> &
  ArchicadEditing &
  ArchicadCalls;

export function archicadHandlers(
  parts: ServingParts,
  facts: Pick<ArchicadFacts, 'home' | 'env'>,
): HandlersOf<'archicad'> {
  const fileOf = documentPaths(facts);
  return {
    MODELS_ARCHICAD_WATCH: ({ page }, path) => parts.watchArchicadProject(fileOf(path), page, path),
    MODELS_ARCHICAD_UNWATCH: ({ page }, path) => parts.unwatchArchicadProject(fileOf(path), page),
    MODELS_ARCHICAD_VIEW: (_caller, path, databaseId, rebuild, force) =>
      parts.readArchicadViewDatabase(fileOf(path), databaseId, rebuild === true, force === true),

    ARCHICAD_CALL: (_caller, request) => parts.archicadReadCall({ ...request, path: fileOf(request.path) }),
    ARCHICAD_UI: (_caller, path, request) => parts.archicadUiCall(fileOf(path), request),
    ARCHICAD_CHANGES: (_caller, path, limit) => parts.readJournalTail(fileOf(path), limitOf(limit)),
    ARCHICAD_DOCUMENTS: () => parts.archicadDocuments(),
    ARCHICAD_OPS: (_caller, path, request) => parts.runArchicadOps(fileOf(path), request),
    ARCHICAD_UNDO: (_caller, path, options) => parts.undoArchicadStep(fileOf(path), stepOptionsOf(options)),
    ARCHICAD_REDO: (_caller, path, options) => parts.redoArchicadStep(fileOf(path), stepOptionsOf(options)),
    ARCHICAD_UNDO_STATE: (_caller, path) => parts.archicadUndoStateOf(fileOf(path)),
    ARCHICAD_SAVE: (_caller, path) => parts.saveArchicadProject(fileOf(path)),
    ARCHICAD_PROJECT_FILE: ({ window }, path, request) =>
      parts.archicadProjectFileAction(window, fileOf(path), request),
  };
}

const stepOptionsOf = (options: ArchicadStepOptions | undefined): ArchicadStepOptions => ({
  force: options?.force === true,
  ...(typeof options?.key === 'string' && { key: options.key }),
});

import type { ArchicadStepOptions } from '../../shared/cad/archicad/operations';
import type { ShellDialogs } from '../../shell/shell';
import { documentPaths, limitOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { IndexAdapter } from '../modelIndex/session';
import { type ArchicadPageRoutes, createArchicadPageRoutes } from './calls';
import { createEditRequests } from './edits/edits';
import { createProjectFileActions } from './edits/projectFile';
import { createArchicadIndexAdapter } from './indexing/indexAdapter';
import { createArchicadInstances } from './instances';
import { createArchicadJournals } from './journal/journals';
import { createArchicadWatches } from './live/live';
import { type ArchicadModels, createArchicadModels } from './models/models';
import { createArchicadSurfaces } from './models/surfaces/surfaces';
import { createArchicadOpener } from './opening/opener';
import type {
  ArchicadEditing,
  ArchicadFacts,
  ArchicadInstances,
  ArchicadJournals,
  ArchicadOpener,
  ArchicadPlans,
  ArchicadWatches,
} from './parts';
import { createArchicadPlans } from './plan/plans';
import { type ArchicadAddon, createArchicadAddon } from './plugin/plugin';

/** The link to running instances of Archicad and to Dolva's add-on. */
export interface Archicad
  extends ArchicadModels,
    Pick<ArchicadInstances, 'showInArchicad'>,
    Pick<ArchicadOpener, 'cancelArchicadOpen'>,
    Pick<ArchicadPlans, 'prepareArchicadPlan' | 'cancelArchicadPlan'> {
  readonly handlers: HandlersOf<'archicad'>;
  readonly addon: ArchicadAddon;
  /** Reads projects for the search index. */
  readonly indexAdapter: IndexAdapter;
  /** Ends all watches. */
  stop(): Promise<void>;
}

export interface ArchicadNeeds extends ArchicadFacts {
  readonly dialogs: ShellDialogs;
}

export function createArchicad(facts: ArchicadNeeds): Archicad {
  const instances = createArchicadInstances(facts);
  const journals = createArchicadJournals(facts, instances);
  const opener = createArchicadOpener(facts, { instances, journals });
  const plans = createArchicadPlans(facts, { instances, opener, journals });
  const watches = createArchicadWatches({ journals, plans });
  const edits: ArchicadEditing = {
    ...createEditRequests(facts, { instances, journals, plans, watches }),
    ...createProjectFileActions(facts, { instances, journals, dialogs: facts.dialogs }),
  };
  const routes = createArchicadPageRoutes(instances);
  const surfaces = createArchicadSurfaces(facts);
  const models = createArchicadModels(facts, { instances, opener, journals, watches, surfaces });
  return {
    prepareArchicadModel: models.prepareArchicadModel,
    cancelArchicadOpen: opener.cancelArchicadOpen,
    showInArchicad: instances.showInArchicad,
    prepareArchicadPlan: plans.prepareArchicadPlan,
    cancelArchicadPlan: plans.cancelArchicadPlan,
    addon: createArchicadAddon(facts, instances),
    indexAdapter: createArchicadIndexAdapter(facts, { instances, journals, opener, watches }),
    stop: watches.stopAllArchicadWatches,
    handlers: archicadHandlers(
      { ...instances, ...journals, ...plans, ...watches, ...edits, ...routes },
      facts,
    ),
  };
}

type ServingParts = Pick<ArchicadInstances, 'archicadDocuments'> &
  Pick<ArchicadJournals, 'readJournalTail'> &
  Pick<ArchicadPlans, 'readArchicadViewDatabase'> &
  Pick<ArchicadWatches, 'watchArchicadProject' | 'unwatchArchicadProject'> &
  ArchicadEditing &
  ArchicadPageRoutes;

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

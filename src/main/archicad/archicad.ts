import type { ArchicadStepOptions } from '../../shared/cad/archicad/operations';
import type { ShellDialogs } from '../../shell/shell';
import { documentPaths, limitOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { IndexAdapter } from '../modelIndex/session';
import { archicadCall } from './bridge';
import { type ArchicadPageRoutes, createArchicadPageRoutes } from './calls';
import { createEditRequests } from './edits/edits';
import { createProjectFileActions } from './edits/projectFile';
import { createArchicadIndexAdapter } from './indexing/indexAdapter';
import { inOpenProject } from './inOpenProject';
import { createArchicadInstances } from './instances';
import { createArchicadJournals } from './journal/journals';
import { createArchicadWatches } from './live/live';
import { type ArchicadSurfaces, createArchicadSurfaces } from './models/surfaces/surfaces';
import { createArchicadOpener } from './opening/opener';
import type {
  ArchicadEditing,
  ArchicadFacts,
  ArchicadInstance,
  ArchicadInstances,
  ArchicadJournals,
  ArchicadOpened,
  ArchicadOpener,
  ArchicadPlans,
  ArchicadWatches,
} from './parts';
import { createArchicadPlans } from './plan/plans';
import { type ArchicadAddon, createArchicadAddon } from './plugin/plugin';

/** The functions that the export of 3D models needs. */
export interface ArchicadExports extends Pick<ArchicadOpener, 'waitForArchicadRun'>, ArchicadSurfaces {
  /** Whether the agent is working in the project. */
  isAgentBusy(path: string): Promise<boolean>;
  ensureArchicadDocument(
    ...request: Parameters<ArchicadOpener['ensureArchicadDocument']>
  ): Promise<
    | { readonly ok: true; readonly instance: Pick<ArchicadInstance, 'port'> }
    | Extract<ArchicadOpened, { readonly ok: false }>
  >;
  readonly archicadCall: typeof archicadCall;
  /**
   * Returns the revision that a 3D model has to cover, or null if the project isn't being followed. With
   * `isNow`, all changes are read first; the result is null if that isn't possible.
   */
  revisionToModel(path: string, isNow: boolean): Promise<string | null>;
  /**
   * Runs the task while holding the lock of the Archicad that has the project open. Throws if the project
   * isn't open. The task must call `confirm` before it stores anything: it throws if Archicad has opened
   * another project in the meantime.
   */
  inArchicadProject<Result>(
    path: string,
    task: (port: number, confirm: () => Promise<void>) => Promise<Result>,
  ): Promise<Result>;
}

/** The link to running instances of Archicad and to Dolva's add-on. */
export interface Archicad
  extends ArchicadExports,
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
  return {
    ...createArchicadSurfaces(facts),
    archicadCall,
    async revisionToModel(path, isNow) {
      const journal = journals.runningJournal(path);
      if (!journal || (isNow && !journal.status().tracking)) return null;
      if (isNow) await journal.freshen(true);
      return watches.revisionToModel(path) ?? journal.revision().revision;
    },
    inArchicadProject: (path, task) =>
      inOpenProject(
        instances.projects,
        path,
        ({ port }) => task(port, () => instances.projects.confirm(path, port)),
        'normal',
        'exporting the 3D model',
      ),
    ensureArchicadDocument: opener.ensureArchicadDocument,
    isAgentBusy: (path) => facts.agentWork.isBusy(path),
    waitForArchicadRun: opener.waitForArchicadRun,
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

import { mkdir } from 'node:fs/promises';
import type { RhinoOpsResult } from '../../shared/cad/rhino/operations';
import { isRecord } from '../../shared/isRecord';
import { fieldsOf } from '../../shared/read';
import { viewPictureName } from '../cad/documents';
import { createDocumentPages } from '../cad/live/DocumentPages';
import { documentPaths, limitOf, textOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { IndexAdapter } from '../modelIndex/session';
import { detailsOf, snapPointsOf, withObjects } from './answers/details';
import { withPanelData } from './answers/panels';
import { createRhinoBridge, type RhinoBridge } from './bridge';
import { rhinoCacheFile } from './cache';
import { createRhinoCalls, type RhinoCalls } from './calls';
import { createRhinoEditing, type RhinoEditing } from './edits/edits';
import type { RhinoFacts } from './facts';
import { createRhinoIndexAdapter } from './indexing/indexAdapter';
import { createRhinoJournals, type RhinoJournals } from './journal';
import { createRhinoLive, type RhinoLive } from './live/live';
import { createRhinoModels, type RhinoModels } from './models/models';
import { createRhinoOpener, type RhinoOpener } from './opening/opener';
import { createRhinoPlugin, type RhinoPlugin } from './plugin/plugin';

/** Connects the app to running Rhinos and the plugin inside them. */
export interface Rhino
  extends Pick<RhinoModels, 'prepareRhino3D' | 'readRhinoPackage'>,
    Pick<RhinoBridge, 'rhinoAgentBusy'> {
  readonly handlers: HandlersOf<'rhino'>;
  readonly plugin: RhinoPlugin;
  readonly indexAdapter: IndexAdapter;
  /** Stops following all documents. */
  stop(): Promise<void>;
}

/** Creates the parts of the link. All of them take absolute paths: the handlers resolve those of pages. */
export function createRhino(facts: RhinoFacts): Rhino {
  const bridge = createRhinoBridge(facts);
  const journals = createRhinoJournals(facts);
  const plugin = createRhinoPlugin(facts, bridge);
  const opener = createRhinoOpener(facts, { bridge, plugin });
  const models = createRhinoModels(facts, bridge);
  const live = createRhinoLive(facts, { bridge, journals, models, pages: createDocumentPages() });
  const calls = createRhinoCalls(bridge);
  const editing = createRhinoEditing({ bridge, journals, live });
  return {
    plugin,
    indexAdapter: createRhinoIndexAdapter({ bridge, models }),
    rhinoAgentBusy: bridge.rhinoAgentBusy,
    prepareRhino3D: models.prepareRhino3D,
    readRhinoPackage: models.readRhinoPackage,
    stop: live.stopAllRhinoLiveLinks,
    handlers: rhinoHandlers({ ...journals, ...opener, ...models, ...live, ...calls, ...editing }, facts),
  };
}

type ServingParts = Pick<RhinoJournals, 'readRhinoJournal'> &
  RhinoOpener &
  Pick<RhinoModels, 'readRhinoPackageToView' | 'patchRhino3D'> &
  Pick<RhinoLive, 'watchRhinoDocument' | 'unwatchRhinoDocument'> &
  RhinoCalls &
  RhinoEditing;

/** Passes Rhino's response on unchecked. The type of the channel describes its fields. */
const unchecked = <Reply>(answer: Promise<RhinoOpsResult>) => answer as Promise<RhinoOpsResult<Reply>>;

export function rhinoHandlers(
  parts: ServingParts,
  facts: Pick<RhinoFacts, 'home' | 'env'>,
): HandlersOf<'rhino'> {
  const fileOf = documentPaths(facts);
  return {
    MODELS_RHINO_WATCH: ({ page }, path) => parts.watchRhinoDocument(fileOf(path), page, path),
    MODELS_RHINO_UNWATCH: ({ page }, path) => parts.unwatchRhinoDocument(fileOf(path), page),
    MODELS_RHINO_PATCH_3D: ({ page }, path) => parts.patchRhino3D(fileOf(path), page),

    RHINO_READ: ({ page }, path) =>
      parts.readRhinoPackageToView(fileOf(path), (message) =>
        page.push('MODELS_PREPARE_PROGRESS', { path, message }),
      ),
    RHINO_OPEN: (_caller, path, options) =>
      parts.openInRhino(fileOf(path), { force: options?.force === true }),
    RHINO_CHANGES: (_caller, path, count) => parts.readRhinoJournal(fileOf(path), limitOf(count)),

    RHINO_PANEL: async (_caller, path, panel) =>
      withPanelData(await parts.rhinoReadCall(fileOf(path), 'panel', { panel }), panel),
    RHINO_DETAILS: (_caller, path, ids) =>
      withObjects(parts.rhinoReadCall(fileOf(path), 'details', { ids }), detailsOf),
    RHINO_SNAPS: (_caller, path, ids) =>
      withObjects(parts.rhinoReadCall(fileOf(path), 'snaps', { ids }), snapPointsOf),
    RHINO_CLOSEST: (_caller, path, ids, point) =>
      unchecked(parts.rhinoReadCall(fileOf(path), 'closest', { ids, point })),
    RHINO_CAPTURE: async (_caller, path, request) => {
      const document = fileOf(path);
      // If the folder can't be created, Rhino's response has the reason.
      await mkdir(rhinoCacheFile(document, facts.home, 'views'), { recursive: true }).catch(() => {});
      const view = textOf(isRecord(request) ? request.view : '') || 'active';
      const output = rhinoCacheFile(document, facts.home, `views/${viewPictureName(view)}`);
      return parts.rhinoReadCall(document, 'capture', { ...request, output });
    },

    RHINO_OPS: (_caller, path, batch) => unchecked(parts.rhinoOpsCall(fileOf(path), batch)),
    RHINO_UNDO: (_caller, path, expected) =>
      parts.rhinoEditCall(fileOf(path), 'undo', expected ? { expected } : {}),
    RHINO_REDO: (_caller, path, expected) =>
      parts.rhinoEditCall(fileOf(path), 'redo', expected ? { expected } : {}),
    RHINO_SAVE: (_caller, path) => parts.rhinoEditCall(fileOf(path), 'save', {}),
    RHINO_COMMAND: (_caller, path, request) =>
      parts.rhinoEditCall(fileOf(path), 'command', fieldsOf(request)),

    RHINO_SELECT: (_caller, path, ids, add) =>
      parts.rhinoUiCall(fileOf(path), 'select', { ids, add: add === true }),
    RHINO_VIEW: (_caller, path, request) => parts.rhinoUiCall(fileOf(path), 'view', fieldsOf(request)),
    RHINO_ENTER: (_caller, path) => parts.rhinoUiCall(fileOf(path), 'command/enter', {}),
    RHINO_SHOW: async (_caller, path, target) => {
      const answer = await (target?.panel
        ? parts.rhinoUiCall(fileOf(path), 'panel/open', { panel: target.panel })
        : parts.rhinoUiCall(fileOf(path), 'command', { script: target?.script, label: 'Open in Rhino' }));
      if (answer.status === 'ok') await parts.bringRhinoToFront();
      return answer;
    },
  };
}

import type {
  ArchicadAddonStatus,
  PluginStatuses,
  RevitPluginStatus,
  RhinoPluginStatus,
} from '../records/cad';
import type { LookRequest, LookResult } from '../records/look';
import type {
  CaptureRequest,
  ModelIndexStatus,
  PrepareOptions,
  PrepareProgress,
  PrepareResult,
  ProjectIndexOffer,
  RenderToSave,
  SavedPicture,
} from '../records/models';
import { of, push, request, send } from './table';

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const modelsChannels = {
  MODELS_PREPARE: request('dolva:models:prepare', 'models', 'prepare', of<(path: string, options?: PrepareOptions) => PrepareResult>()),
  MODELS_PREPARE_PROGRESS: push('dolva:models:prepare-progress', 'models', 'onPrepareProgress', of<(progress: PrepareProgress) => void>()),
  MODELS_SAVE_CAPTURE: request('dolva:models:save-capture', 'models', 'saveCapture', of<(capture: CaptureRequest) => SavedPicture>(), { bytes: 'arguments' }),
  MODELS_SAVE_RENDER: request('dolva:models:save-render', 'models', 'saveRender', of<(render: RenderToSave) => SavedPicture>(), { bytes: 'arguments' }),
  MODELS_CANCEL_PREPARE: request('dolva:models:cancel-prepare', 'models', 'cancelPrepare', of<(path: string) => void>()),
  MODELS_PREPARE_PLAN: request('dolva:models:prepare-plan', 'models', 'preparePlan', of<(path: string, options?: PrepareOptions) => PrepareResult>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const modelIndexChannels = {
  MODELS_INDEX_GET: request('dolva:models:index-get', 'models', 'indexStatus', of<(projectId: string) => ModelIndexStatus>()),
  MODELS_INDEX_OFFER: request('dolva:models:index-offer', 'models', 'indexOffer', of<(projectId: string, roots: readonly string[]) => ProjectIndexOffer>()),
  MODELS_INDEX_DECLINE: request('dolva:models:index-decline', 'models', 'declineIndex', of<(projectId: string) => void>()),
  MODELS_INDEX_START: request('dolva:models:index-start', 'models', 'startIndex', of<(projectId: string, roots: readonly string[]) => ModelIndexStatus>()),
  MODELS_INDEX_STATUS: push('dolva:models:index-status', 'models', 'onIndexStatus', of<(status: ModelIndexStatus) => void>()),
  MODELS_INDEX_SKIP: request('dolva:models:index-skip', 'models', 'skipIndex', of<(projectId: string, path: string) => ModelIndexStatus>()),
  MODELS_INDEX_RETRY: request('dolva:models:index-retry', 'models', 'retryIndex', of<(projectId: string, path: string) => ModelIndexStatus>()),
  MODELS_INDEX_REBUILD: request('dolva:models:index-rebuild', 'models', 'rebuildIndex', of<(projectId: string, path: string) => ModelIndexStatus>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const modelLookChannels = {
  MODEL_LOOK_REQUEST: push('dolva:model-look:request', 'modelLook', 'onRequest', of<(request: LookRequest) => void>()),
  MODEL_LOOK_RESPOND: send('dolva:model-look:respond', 'modelLook', 'respond', of<(result: LookResult) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const pluginsChannels = {
  PLUGINS_STATUS: request('dolva:plugins:status', 'plugins', 'status', of<() => PluginStatuses>()),
  PLUGINS_SET_ARCHICAD: request('dolva:plugins:set-archicad', 'plugins', 'setArchicad', of<(enabled: boolean, options?: { resolveConflicts?: boolean }) => ArchicadAddonStatus>()),
  PLUGINS_SET_REVIT: request('dolva:plugins:set-revit', 'plugins', 'setRevit', of<(enabled: boolean) => RevitPluginStatus>()),
  PLUGINS_SET_RHINO: request('dolva:plugins:set-rhino', 'plugins', 'setRhino', of<(enabled: boolean) => RhinoPluginStatus>()),
} as const;

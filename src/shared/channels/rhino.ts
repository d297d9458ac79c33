import type {
  RhinoObjectDetails,
  RhinoPackageAnswer,
  RhinoPoint,
  RhinoSnapPoints,
} from '../cad/rhino/document';
import type {
  Rhino3DPatchResult,
  RhinoCaptureRequest,
  RhinoCommandEvent,
  RhinoCommandFinishedEvent,
  RhinoCommandRequest,
  RhinoEvent,
  RhinoJournalLine,
  RhinoLiveState,
  RhinoOpenAnswer,
  RhinoPatch,
  RhinoSelectionEvent,
  RhinoShowRequest,
} from '../cad/rhino/link';
import type { RhinoExpectation, RhinoOpsBatch, RhinoOpsReply, RhinoOpsResult } from '../cad/rhino/operations';
import type { RhinoPanelData, RhinoPanelName } from '../cad/rhino/panels';
import { of, push, request } from './table';

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const rhinoChannels = {
  MODELS_RHINO_WATCH: request('dolva:models:rhino-watch', 'models', 'watchRhino', of<(path: string) => RhinoLiveState>()),
  MODELS_RHINO_UNWATCH: request('dolva:models:rhino-unwatch', 'models', 'unwatchRhino', of<(path: string) => void>()),
  MODELS_RHINO_LIVE: push('dolva:models:rhino-live', 'models', 'onRhinoLive', of<(state: RhinoLiveState) => void>()),
  MODELS_RHINO_PATCH: push('dolva:models:rhino-patch', 'models', 'onRhinoPatch', of<(patch: RhinoPatch) => void>()),
  MODELS_RHINO_EVENT: push('dolva:models:rhino-event', 'models', 'onRhinoEvent', of<(event: RhinoEvent) => void>()),
  MODELS_RHINO_SELECTION: push('dolva:models:rhino-selection', 'models', 'onRhinoSelection', of<(event: RhinoSelectionEvent) => void>()),
  MODELS_RHINO_COMMAND: push('dolva:models:rhino-command', 'models', 'onRhinoCommand', of<(event: RhinoCommandEvent) => void>()),
  MODELS_RHINO_COMMAND_FINISHED: push('dolva:models:rhino-command-finished', 'models', 'onRhinoCommandFinished', of<(event: RhinoCommandFinishedEvent) => void>()),
  MODELS_RHINO_PATCH_3D: request('dolva:models:rhino-patch-3d', 'models', 'patchRhino3D', of<(path: string) => Rhino3DPatchResult>()),
  RHINO_READ: request('dolva:rhino:read', 'rhino', 'read', of<(path: string) => RhinoPackageAnswer>()),
  RHINO_OPEN: request('dolva:rhino:open', 'rhino', 'open', of<(path: string, options?: { force?: boolean }) => RhinoOpenAnswer>()),
  RHINO_PANEL: request('dolva:rhino:panel', 'rhino', 'panel', of<(path: string, panel: RhinoPanelName) => RhinoOpsResult<{ readonly data?: RhinoPanelData }>>()),
  RHINO_SHOW: request('dolva:rhino:show', 'rhino', 'show', of<(path: string, target: RhinoShowRequest) => RhinoOpsResult>()),
  RHINO_DETAILS: request('dolva:rhino:details', 'rhino', 'details', of<(path: string, ids: readonly string[]) => RhinoOpsResult<{ readonly objects?: readonly RhinoObjectDetails[] }>>()),
  RHINO_SNAPS: request('dolva:rhino:snaps', 'rhino', 'snaps', of<(path: string, ids: readonly string[]) => RhinoOpsResult<{ readonly objects?: readonly RhinoSnapPoints[] }>>()),
  RHINO_CLOSEST: request('dolva:rhino:closest', 'rhino', 'closest', of<(path: string, ids: readonly string[], point: RhinoPoint) => RhinoOpsResult<{ readonly point?: RhinoPoint | null }>>()),
  RHINO_OPS: request('dolva:rhino:ops', 'rhino', 'ops', of<(path: string, batch: RhinoOpsBatch) => RhinoOpsResult<RhinoOpsReply>>()),
  RHINO_UNDO: request('dolva:rhino:undo', 'rhino', 'undo', of<(path: string, expected?: RhinoExpectation | null) => RhinoOpsResult>()),
  RHINO_REDO: request('dolva:rhino:redo', 'rhino', 'redo', of<(path: string, expected?: RhinoExpectation | null) => RhinoOpsResult>()),
  RHINO_SAVE: request('dolva:rhino:save', 'rhino', 'save', of<(path: string) => RhinoOpsResult>()),
  RHINO_SELECT: request('dolva:rhino:select', 'rhino', 'select', of<(path: string, ids: readonly string[], add?: boolean) => RhinoOpsResult>()),
  RHINO_VIEW: request('dolva:rhino:view', 'rhino', 'view', of<(path: string, request: Readonly<Record<string, unknown>>) => RhinoOpsResult>()),
  RHINO_COMMAND: request('dolva:rhino:command', 'rhino', 'command', of<(path: string, request: RhinoCommandRequest) => RhinoOpsResult>()),
  RHINO_ENTER: request('dolva:rhino:enter', 'rhino', 'enter', of<(path: string) => RhinoOpsResult>()),
  RHINO_CAPTURE: request('dolva:rhino:capture', 'rhino', 'capture', of<(path: string, request: RhinoCaptureRequest) => RhinoOpsResult>()),
  RHINO_CHANGES: request('dolva:rhino:changes', 'rhino', 'changes', of<(path: string, count?: number) => readonly RhinoJournalLine[]>()),
} as const;

import type {
  Revit3DPatchResult,
  RevitCallAnswer,
  RevitCallRequest,
  RevitEvent,
  RevitJournalLine,
  RevitLevelSync,
  RevitLiveState,
  RevitOpenDocument,
  RevitPatch,
  RevitUiRequest,
  RevitViewPlan,
  RevitViewPlanRequest,
} from '../cad/revit/link';
import type { RevitOpsBatch, RevitOpsResult } from '../cad/revit/operations';
import { of, push, request } from './table';

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const revitChannels = {
  MODELS_REVIT_WATCH: request('dolva:models:revit-watch', 'models', 'watchRevit', of<(path: string) => RevitLiveState>()),
  MODELS_REVIT_UNWATCH: request('dolva:models:revit-unwatch', 'models', 'unwatchRevit', of<(path: string) => void>()),
  MODELS_REVIT_LIVE: push('dolva:models:revit-live', 'models', 'onRevitLive', of<(state: RevitLiveState) => void>()),
  MODELS_REVIT_PATCH: push('dolva:models:revit-patch', 'models', 'onRevitPatch', of<(patch: RevitPatch) => void>()),
  MODELS_REVIT_EVENT: push('dolva:models:revit-event', 'models', 'onRevitEvent', of<(event: RevitEvent) => void>()),
  MODELS_REVIT_PATCH_3D: request('dolva:models:revit-patch-3d', 'models', 'patchRevit3D', of<(path: string) => Revit3DPatchResult>()),
  MODELS_REVIT_SYNC_LEVELS: request('dolva:models:revit-sync-levels', 'models', 'syncRevitLevels', of<(path: string) => RevitLevelSync | null>()),
  MODELS_REVIT_VIEW_PLAN: request('dolva:models:revit-view-plan', 'models', 'readRevitViewPlan', of<(path: string, request: RevitViewPlanRequest, force?: boolean) => RevitViewPlan>(), { pass: (path, request, force) => [path, request, force === true] }),
  REVIT_CALL: request('dolva:revit:call', 'revit', 'call', of<(request: RevitCallRequest) => RevitCallAnswer>()),
  REVIT_OPS: request('dolva:revit:ops', 'revit', 'ops', of<(path: string, batch: RevitOpsBatch) => RevitOpsResult>()),
  REVIT_UNDO: request('dolva:revit:undo', 'revit', 'undo', of<(path: string, steps?: number) => RevitOpsResult>()),
  REVIT_REDO: request('dolva:revit:redo', 'revit', 'redo', of<(path: string, steps?: number) => RevitOpsResult>()),
  REVIT_SAVE: request('dolva:revit:save', 'revit', 'save', of<(path: string, options?: { sync?: boolean; comment?: string }) => RevitOpsResult>()),
  REVIT_UI: request('dolva:revit:ui', 'revit', 'ui', of<(path: string, request: RevitUiRequest) => RevitCallAnswer>()),
  REVIT_CHANGES: request('dolva:revit:changes', 'revit', 'changes', of<(path: string, limit?: number) => readonly RevitJournalLine[]>()),
  REVIT_DOCUMENTS: request('dolva:revit:documents', 'revit', 'documents', of<() => readonly RevitOpenDocument[]>()),
} as const;

import type {
  ArchicadCallAnswer,
  ArchicadDocument,
  ArchicadJournalLine,
  ArchicadLiveEvent,
  ArchicadLiveState,
  ArchicadPlanPatch,
  ArchicadProjectAnswer,
  ArchicadProjectRequest,
  ArchicadReadRequest,
  ArchicadSaveAnswer,
  ArchicadSelection,
  ArchicadUiRequest,
  ArchicadViewAnswer,
} from '../cad/archicad/link';
import type {
  ArchicadOpsOutcome,
  ArchicadOpsRequest,
  ArchicadStepOptions,
  ArchicadUndoState,
} from '../cad/archicad/operations';
import { of, push, request } from './table';

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const archicadChannels = {
  MODELS_ARCHICAD_WATCH: request('dolva:models:archicad-watch', 'models', 'watchArchicad', of<(path: string) => ArchicadLiveState>()),
  MODELS_ARCHICAD_UNWATCH: request('dolva:models:archicad-unwatch', 'models', 'unwatchArchicad', of<(path: string) => void>()),
  MODELS_ARCHICAD_LIVE: push('dolva:models:archicad-live', 'models', 'onArchicadLive', of<(state: ArchicadLiveState) => void>()),
  MODELS_ARCHICAD_PATCH: push('dolva:models:archicad-patch', 'models', 'onArchicadPatch', of<(patch: ArchicadPlanPatch) => void>()),
  MODELS_ARCHICAD_EVENT: push('dolva:models:archicad-event', 'models', 'onArchicadEvent', of<(event: ArchicadLiveEvent) => void>()),
  MODELS_ARCHICAD_SELECTION: push('dolva:models:archicad-selection', 'models', 'onArchicadSelection', of<(selection: ArchicadSelection) => void>()),
  MODELS_ARCHICAD_VIEW: request('dolva:models:archicad-view', 'models', 'readArchicadView', of<(path: string, view: string, force?: boolean, fresh?: boolean) => ArchicadViewAnswer>(), { pass: (path, view, force, fresh) => [path, view, force === true, fresh === true] }),
  ARCHICAD_CALL: request('dolva:archicad:call', 'archicad', 'call', of<(request: ArchicadReadRequest) => ArchicadCallAnswer>()),
  ARCHICAD_UI: request('dolva:archicad:ui', 'archicad', 'ui', of<(path: string, request: ArchicadUiRequest) => ArchicadCallAnswer>()),
  ARCHICAD_CHANGES: request('dolva:archicad:changes', 'archicad', 'changes', of<(path: string, limit?: number) => readonly ArchicadJournalLine[]>()),
  ARCHICAD_DOCUMENTS: request('dolva:archicad:documents', 'archicad', 'documents', of<() => readonly ArchicadDocument[]>()),
  ARCHICAD_OPS: request('dolva:archicad:ops', 'archicad', 'ops', of<(path: string, request: ArchicadOpsRequest) => ArchicadOpsOutcome>()),
  ARCHICAD_UNDO: request('dolva:archicad:undo', 'archicad', 'undo', of<(path: string, options?: ArchicadStepOptions) => ArchicadOpsOutcome>()),
  ARCHICAD_REDO: request('dolva:archicad:redo', 'archicad', 'redo', of<(path: string, options?: ArchicadStepOptions) => ArchicadOpsOutcome>()),
  ARCHICAD_UNDO_STATE: request('dolva:archicad:undo-state', 'archicad', 'undoState', of<(path: string) => ArchicadUndoState>()),
  ARCHICAD_SAVE: request('dolva:archicad:save', 'archicad', 'save', of<(path: string) => ArchicadSaveAnswer>()),
  ARCHICAD_PROJECT_FILE: request('dolva:archicad:project-file', 'archicad', 'project', of<(path: string, request: ArchicadProjectRequest) => ArchicadProjectAnswer>()),
} as const;

import type {
  ArchicadLiveEvent,
  ArchicadLiveState,
  ArchicadPlanPatch,
  ArchicadSelection,
} from '../cad/archicad/link';
import type {
  ArchicadCallAnswer,
  ArchicadProjectRequest,
  ArchicadUndoState,
  ArchicadViewAnswer,
  CadAnswer,
  CadRequest,
  JournalLine,
  OpsBatch,
} from '../records/cad';
import { of, push, request } from './table';

// biome-ignore format: with a row a line it reads as the table it is.
export const archicadChannels = {
  MODELS_ARCHICAD_WATCH: request('dolva:models:archicad-watch', 'models', 'watchArchicad', of<(path: string) => ArchicadLiveState>()),
  MODELS_ARCHICAD_UNWATCH: request('dolva:models:archicad-unwatch', 'models', 'unwatchArchicad', of<(path: string) => void>()),
  MODELS_ARCHICAD_LIVE: push('dolva:models:archicad-live', 'models', 'onArchicadLive', of<(state: ArchicadLiveState) => void>()),
  MODELS_ARCHICAD_PATCH: push('dolva:models:archicad-patch', 'models', 'onArchicadPatch', of<(patch: ArchicadPlanPatch) => void>()),
  MODELS_ARCHICAD_EVENT: push('dolva:models:archicad-event', 'models', 'onArchicadEvent', of<(event: ArchicadLiveEvent) => void>()),
  MODELS_ARCHICAD_SELECTION: push('dolva:models:archicad-selection', 'models', 'onArchicadSelection', of<(selection: ArchicadSelection) => void>()),
  MODELS_ARCHICAD_VIEW: request('dolva:models:archicad-view', 'models', 'readArchicadView', of<(path: string, view: string, force?: boolean, fresh?: boolean) => ArchicadViewAnswer>(), { pass: (path, view, force, fresh) => [path, view, force === true, fresh === true] }),
  ARCHICAD_CALL: request('dolva:archicad:call', 'archicad', 'call', of<(request: CadRequest) => ArchicadCallAnswer>()),
  ARCHICAD_UI: request('dolva:archicad:ui', 'archicad', 'ui', of<(path: string, request: CadRequest) => ArchicadCallAnswer>()),
  ARCHICAD_CHANGES: request('dolva:archicad:changes', 'archicad', 'changes', of<(path: string, limit?: number) => readonly JournalLine[]>()),
  ARCHICAD_DOCUMENTS: request('dolva:archicad:documents', 'archicad', 'documents', of<() => readonly CadRequest[]>()),
  ARCHICAD_OPS: request('dolva:archicad:ops', 'archicad', 'ops', of<(path: string, request: OpsBatch) => CadAnswer>()),
  ARCHICAD_UNDO: request('dolva:archicad:undo', 'archicad', 'undo', of<(path: string, options?: { force?: boolean }) => CadAnswer>()),
  ARCHICAD_REDO: request('dolva:archicad:redo', 'archicad', 'redo', of<(path: string) => CadAnswer>()),
  ARCHICAD_UNDO_STATE: request('dolva:archicad:undo-state', 'archicad', 'undoState', of<(path: string) => ArchicadUndoState>()),
  ARCHICAD_SAVE: request('dolva:archicad:save', 'archicad', 'save', of<(path: string) => CadAnswer>()),
  ARCHICAD_PROJECT_FILE: request('dolva:archicad:project-file', 'archicad', 'project', of<(path: string, request: ArchicadProjectRequest) => CadAnswer>()),
} as const;

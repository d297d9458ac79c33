import type { CadAnswer, CadRequest, JournalLine, LiveNotice, LiveState, OpsBatch } from '../records/cad';
import { of, push, request } from './table';

// biome-ignore format: with a row a line it reads as the table it is.
export const rhinoChannels = {
  MODELS_RHINO_WATCH: request('dolva:models:rhino-watch', 'models', 'watchRhino', of<(path: string) => LiveState>()),
  MODELS_RHINO_UNWATCH: request('dolva:models:rhino-unwatch', 'models', 'unwatchRhino', of<(path: string) => void>()),
  MODELS_RHINO_LIVE: push('dolva:models:rhino-live', 'models', 'onRhinoLive', of<(state: LiveState) => void>()),
  MODELS_RHINO_PATCH: push('dolva:models:rhino-patch', 'models', 'onRhinoPatch', of<(notice: LiveNotice) => void>()),
  MODELS_RHINO_EVENT: push('dolva:models:rhino-event', 'models', 'onRhinoEvent', of<(notice: LiveNotice) => void>()),
  MODELS_RHINO_SELECTION: push('dolva:models:rhino-selection', 'models', 'onRhinoSelection', of<(notice: LiveNotice) => void>()),
  MODELS_RHINO_COMMAND: push('dolva:models:rhino-command', 'models', 'onRhinoCommand', of<(notice: LiveNotice) => void>()),
  MODELS_RHINO_COMMAND_FINISHED: push('dolva:models:rhino-command-finished', 'models', 'onRhinoCommandFinished', of<(notice: LiveNotice) => void>()),
  MODELS_RHINO_PATCH_3D: request('dolva:models:rhino-patch-3d', 'models', 'patchRhino3D', of<(path: string) => CadAnswer>()),
  RHINO_READ: request('dolva:rhino:read', 'rhino', 'read', of<(path: string) => CadAnswer>()),
  RHINO_OPEN: request('dolva:rhino:open', 'rhino', 'open', of<(path: string, options?: CadRequest) => CadAnswer>()),
  RHINO_PANEL: request('dolva:rhino:panel', 'rhino', 'panel', of<(path: string, panel: string) => CadAnswer>()),
  RHINO_SHOW: request('dolva:rhino:show', 'rhino', 'show', of<(path: string, target: { panel?: string; script?: string }) => CadAnswer>()),
  RHINO_DETAILS: request('dolva:rhino:details', 'rhino', 'details', of<(path: string, ids: readonly string[]) => CadAnswer>()),
  RHINO_SNAPS: request('dolva:rhino:snaps', 'rhino', 'snaps', of<(path: string, ids: readonly string[]) => CadAnswer>()),
  RHINO_CLOSEST: request('dolva:rhino:closest', 'rhino', 'closest', of<(path: string, ids: readonly string[], point: readonly number[]) => CadAnswer>()),
  RHINO_OPS: request('dolva:rhino:ops', 'rhino', 'ops', of<(path: string, batch: OpsBatch) => CadAnswer>()),
  RHINO_UNDO: request('dolva:rhino:undo', 'rhino', 'undo', of<(path: string) => CadAnswer>()),
  RHINO_REDO: request('dolva:rhino:redo', 'rhino', 'redo', of<(path: string) => CadAnswer>()),
  RHINO_SAVE: request('dolva:rhino:save', 'rhino', 'save', of<(path: string) => CadAnswer>()),
  RHINO_SELECT: request('dolva:rhino:select', 'rhino', 'select', of<(path: string, ids: readonly string[], add?: boolean) => CadAnswer>()),
  RHINO_VIEW: request('dolva:rhino:view', 'rhino', 'view', of<(path: string, request: CadRequest) => CadAnswer>()),
  RHINO_COMMAND: request('dolva:rhino:command', 'rhino', 'command', of<(path: string, request: CadRequest) => CadAnswer>()),
  RHINO_ENTER: request('dolva:rhino:enter', 'rhino', 'enter', of<(path: string) => CadAnswer>()),
  RHINO_CAPTURE: request('dolva:rhino:capture', 'rhino', 'capture', of<(path: string, request: CadRequest) => CadAnswer>()),
  RHINO_CHANGES: request('dolva:rhino:changes', 'rhino', 'changes', of<(path: string, limit?: number) => readonly JournalLine[]>()),
} as const;

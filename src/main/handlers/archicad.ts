import type { Core } from '../core';
import { limitOf } from './arguments';
import type { HandlerGroup } from './handler';

const JOURNAL_LINES = 200;

export function archicadHandlers(core: Core) {
  return {
    MODELS_ARCHICAD_WATCH: ({ page }, path) => core.services.watchArchicadProject(path, page),
    MODELS_ARCHICAD_UNWATCH: ({ page }, path) => core.services.unwatchArchicadProject(path, page),
    MODELS_ARCHICAD_VIEW: (_caller, path, view, force, fresh) =>
      core.services.readArchicadViewDatabase(path, view, force === true, fresh === true),

    ARCHICAD_CALL: (_caller, request) => core.services.archicadReadCall(request),
    ARCHICAD_UI: (_caller, path, request) => core.services.archicadUiCall(path, request),
    ARCHICAD_CHANGES: (_caller, path, limit) =>
      core.services.readJournalTail(path, limitOf(limit) ?? JOURNAL_LINES),
    ARCHICAD_DOCUMENTS: () => core.services.archicadDocuments(),
    ARCHICAD_OPS: (_caller, path, request) => core.services.runArchicadOps(path, request),
    ARCHICAD_UNDO: (_caller, path, options) => core.services.undoArchicadStep(path, options ?? {}),
    ARCHICAD_REDO: (_caller, path) => core.services.redoArchicadStep(path),
    ARCHICAD_UNDO_STATE: (_caller, path) => core.services.archicadUndoStateOf(path),
    ARCHICAD_SAVE: (_caller, path) => core.services.saveArchicadProject(path),
    ARCHICAD_PROJECT_FILE: ({ page }, path, request) =>
      core.services.archicadProjectFileAction(page, path, request),
  } satisfies HandlerGroup;
}

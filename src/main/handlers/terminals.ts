import type { Core } from '../core';
import type { HandlerGroup } from './handler';

export function terminalHandlers(core: Core) {
  return {
    PTY_OPEN: ({ window }, options) => core.services.openTerminal(options, window),
    PTY_WRITE: (_caller, id, data) => core.services.writeTerminal(id, data),
    PTY_RESIZE: (_caller, id, cols, rows) => core.services.resizeTerminal(id, cols, rows),
    PTY_CLOSE: (_caller, id) => core.services.closeTerminal(id),
  } satisfies HandlerGroup;
}

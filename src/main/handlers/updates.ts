import type { Core } from '../core';
import type { HandlerGroup } from './handler';

export function updateHandlers(core: Core) {
  return {
    UPDATE_CHECK: () => core.services.checkForUpdates(),
    UPDATE_INSTALL: () => core.services.installUpdate(),
  } satisfies HandlerGroup;
}

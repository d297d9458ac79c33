import { PERMISSION_KINDS } from '../../shared/records/tools';
import type { Core } from '../core';
import type { HandlerGroup } from './handler';

export function permissionHandlers(core: Core) {
  return {
    APPROVAL_RESPOND: (_caller, id, approved) => core.services.answerApproval(id, approved),
    PERM_CHECK: () => core.services.permissionStatus(),
    PERM_REQUEST_ACCESSIBILITY: () => core.services.promptAccessibility(),
    PERM_OPEN_SETTINGS: (_caller, kind) => core.services.openPermissionSettings(kind),
    PERM_PROMPT: async (_caller, kind) => {
      if (PERMISSION_KINDS.includes(kind)) await core.services.requestPermission(kind);
    },
  } satisfies HandlerGroup;
}

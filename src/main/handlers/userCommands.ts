import type { Core } from '../core';
import { textOf, textsOf } from './arguments';
import type { HandlerGroup } from './handler';

export function userCommandHandlers(core: Core) {
  return {
    USER_COMMANDS_GET: () => core.services.readUserCommands(),
    USER_COMMANDS_SAVE: (_caller, command, options) =>
      core.services.saveUserCommand(command, { replace: options?.replace === true }),
    USER_COMMANDS_DELETE: (_caller, id) => core.services.deleteUserCommand(textOf(id)),
    USER_COMMANDS_SET_ACTIVE: (_caller, scope, ids) =>
      core.services.setActiveUserCommands(textOf(scope), textsOf(ids)),
  } satisfies HandlerGroup;
}

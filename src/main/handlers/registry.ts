import type { Core } from '../core';
import { agentHandlers } from './agent';
import { appHandlers } from './app';
import { archicadHandlers } from './archicad';
import { dialogHandlers } from './dialogs';
import { explorerHandlers } from './explorer';
import { fileHandlers } from './files';
import type { HandlerGroup } from './handler';
import { modelHandlers } from './models';
import { permissionHandlers } from './permissions';
import { pluginHandlers } from './plugins';
import { createReceiver } from './receiver';
import { revitHandlers } from './revit';
import { rhinoHandlers } from './rhino';
import { storeHandlers } from './store';
import { terminalHandlers } from './terminals';
import { updateHandlers } from './updates';
import { userCommandHandlers } from './userCommands';
import { windowHandlers } from './window';

const GROUPS = [
  appHandlers,
  windowHandlers,
  storeHandlers,
  dialogHandlers,
  fileHandlers,
  explorerHandlers,
  agentHandlers,
  permissionHandlers,
  userCommandHandlers,
  terminalHandlers,
  pluginHandlers,
  modelHandlers,
  archicadHandlers,
  revitHandlers,
  rhinoHandlers,
  updateHandlers,
];

/**
 * Opens the core to its pages. The extra groups hold what is served elsewhere; together they must cover
 * every channel that pages ask or send on.
 */
export function registerIpcHandlers(core: Core, extraGroups: readonly HandlerGroup[] = []): void {
  const groups = [...GROUPS.map((group) => group(core)), ...extraGroups];
  core.shell.receive(createReceiver(core.windows, groups));
}

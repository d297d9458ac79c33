import { agentChannels, desktopChannels, runsChannels, syncChannels, terminalsChannels } from './agent';
import {
  answersChannels,
  appChannels,
  browserChannels,
  settingsChannels,
  unsentChannels,
  updatesChannels,
  windowsChannels,
} from './app';
import { archicadChannels } from './archicad';
import { explorerChannels, filesChannels, projectFoldersChannels } from './files';
import { modelIndexChannels, modelLookChannels, modelsChannels, pluginsChannels } from './models';
import { revitChannels } from './revit';
import { rhinoChannels } from './rhino';

/** Channels grouped by subject, under the name of the part of the core that serves them. */
export const CHANNEL_LISTS = {
  app: appChannels,
  windows: windowsChannels,
  settings: settingsChannels,
  unsent: unsentChannels,
  answers: answersChannels,
  updates: updatesChannels,
  browser: browserChannels,
  files: filesChannels,
  explorer: explorerChannels,
  projectFolders: projectFoldersChannels,
  agent: agentChannels,
  runs: runsChannels,
  sync: syncChannels,
  desktop: desktopChannels,
  terminals: terminalsChannels,
  plugins: pluginsChannels,
  models: modelsChannels,
  modelIndex: modelIndexChannels,
  modelLook: modelLookChannels,
  archicad: archicadChannels,
  revit: revitChannels,
  rhino: rhinoChannels,
} as const;

type Lists = typeof CHANNEL_LISTS;
/** Intersection of the types of all lists, which `Object.assign` would lose. */
type Joined<List> = (List extends unknown ? (list: List) => void : never) extends (all: infer All) => void
  ? All
  : never;

/**
 * All channels between a page and the core, one row each: its kind, the method of the page's `dolva` object
 * that uses it, and the types of its arguments and response. Both the page's object and the core's handlers
 * are built from this table.
 */
export const CHANNELS = Object.assign({}, ...Object.values(CHANNEL_LISTS)) as Joined<Lists[keyof Lists]>;

import { join } from 'node:path';
import { Owner } from '../shared/lifecycle';
import type { DesktopShell } from '../shell/shell';
import { createAgent } from './agent/agent';
import { createRunRegistry } from './agent/runRegistry';
import { createSync } from './agent/sync/sync';
import { createModelLook } from './agent/tools/modelLook/modelLook';
import { AnswerLog } from './answers';
import { createApp } from './app';
import { createArchicad } from './archicad/archicad';
import { createBackend } from './backend';
import { createBrowserGuards } from './browser/guards';
import { AgentWork } from './cad/AgentWork';
import { moveDocumentData } from './cad/files/moveDocumentData';
import type { CadLinks, Core } from './core';
import { createExplorer } from './explorer/explorer';
import { createFiles } from './files/files';
import { webSearchAddress } from './localService';
import { buildAppMenu } from './menu';
import { createModelIndex } from './modelIndex/createModelIndex';
import { createModels } from './models/models';
import { tidyModelsFolder } from './models/tidyModelsFolder';
import { readComputerId } from './os/computerId';
import { createDesktop } from './os/desktop';
import { runProcess } from './os/process';
import { createPlugins } from './plugins';
import { createProjectFolders } from './projectFolders/projectFolders';
import { createProjectRoots } from './projectFolders/projectRoots';
import { createReceiver } from './receiver';
import { REVIT_PORTS } from './revit/bridge';
import { createRevit } from './revit/revit';
import { RHINO_PORTS } from './rhino/bridge';
import { createRhino } from './rhino/rhino';
import { SettingsStore } from './settings';
import { createTerminals } from './terminals/terminals';
import { UnsentMessages } from './unsent';
import { createUpdates } from './updates/updates';
import { createMainWindows } from './windows';

const NAME = 'Dolva';
const WINDOWS_MODEL_ID = 'ai.tarsk.dolva';
const UPDATER_LATEST_MS = 15_000;
const DOCK_ICON_AGAIN_MS = 600;

export interface StartOptions {
  readonly shell: DesktopShell;
  readonly platform: NodeJS.Platform;
  /** Returns the REST root of the hosted service. */
  readonly backendBase?: () => Promise<string>;
  /** Problems with stored data that no window has shown yet. More may be added later. */
  readonly mishaps?: string[];
  /** Replaces links to CAD programs in tests. */
  readonly links?: Partial<CadLinks>;
}

/** Starts the core. Returns null if the app is already running in another process. */
export async function startCore(options: StartOptions): Promise<Core | null> {
  const { shell, platform } = options;
  shell.app.setName(NAME);
  if (platform === 'win32') shell.app.setWindowsModelId(WINDOWS_MODEL_ID);
  const computer = readComputerId(platform, runProcess);
  if (!(await shell.app.takeSingleInstanceLock())) {
    shell.app.quit();
    return null;
  }

  const core = createCore(options, await computer);
  const { windows, modelIndex } = core;
  shell.app.onSecondStart.on(() => {
    const window = windows.currentMainWindow();
    if (window?.state === 'minimized') window.restore();
    window?.focus();
  });
  shell.app.onAllWindowsClosed.on(() => {
    if (!shell.app.standsInDock) shell.app.quit();
  });
  shell.app.onBeforeQuit.on((question) => {
    const closing = question.refused ? null : modelIndex.letGo();
    if (closing) {
      question.refuse();
      void closing.then(() => shell.app.quit());
    }
    if (!question.refused) cleanUp(core);
  });

  await shell.app.ready;
  onAppReady(core, platform);
  return core;
}

function createCore(
  { shell, platform, backendBase, mishaps = [], links = {} }: StartOptions,
  computer: string | null,
): Core {
  const { home, userData } = shell.app.folders;
  const { env } = process;
  const owner = new Owner('core');
  // Registered first, so that it ends last: until then, other parts may still pass data to the sync.
  owner.own(() => sync.stop());
  const settings = new SettingsStore(userData, (mishap) => mishaps.push(mishap), computer);
  const runs = createRunRegistry(shell);
  const windows = createMainWindows({
    shell,
    settings,
    platform,
    registerRunWindow: runs.registerRunWindow,
    workOfApp: () => ({
      backgroundJobs: [...new Set(agent.services.shells.jobs().map(({ command }) => command))],
      downloads: shell.browser?.downloads ?? [],
    }),
    destroyOverlayWindow: () => desktop.computer.destroyOverlayWindow(),
  });
  // Registered after the windows, which ask the user first, and before the clean-up of the other parts.
  runs.start();
  const { anyGateOpen } = runs;
  const desktop = createDesktop({
    platform,
    shell,
    owner,
    runProcess,
    anyGateOpen,
    mainWindows: windows.mainWindows,
  });
  const backend = createBackend(backendBase, (refused) => {
    const window = windows.currentMainWindow();
    window?.page.push('SYNC_TOKEN_REFUSED', refused);
    return window !== null;
  });

  const archicad =
    links.archicad ??
    createArchicad({
      platform,
      home,
      env,
      runProcess,
      openWithSystem: shell.system.openPath,
      dialogs: shell.dialogs,
      agentWork: new AgentWork(home, 'archicad-state.json'),
      noteModelChanged: (path, source) => modelIndex.noteModelChanged(path, source),
    });
  const revit =
    links.revit ??
    createRevit({
      platform,
      home,
      env,
      runProcess,
      backend,
      agentWork: new AgentWork(home, 'revit-state.json'),
      ports: REVIT_PORTS,
      isPluginEnabled: () => settings.getSetting('pluginsRevit') === true,
      noteModelChanged: (path, source) => modelIndex.noteModelChanged(path, source),
    });
  const rhino =
    links.rhino ??
    createRhino({
      platform,
      home,
      env,
      runProcess,
      agentWork: new AgentWork(home, 'rhino-state.json'),
      ports: RHINO_PORTS,
      shippedPlugin: shell.app.packaged
        ? join(shell.app.folders.resources, 'rhino', 'dolva-rhino')
        : // In development, the plug-in is built beside the app's own code.
          join(import.meta.dirname, '../../../add-ons/rhino/dist/dolva-rhino'),
      noteModelChanged: (path, source) => modelIndex.noteModelChanged(path, source),
    });
  const modelIndex = createModelIndex({
    platform,
    home,
    windows,
    hasPlugin: (plugin) => plugins.hasPlugin(plugin),
    projectRoots: createProjectRoots(settings),
    adapters: [archicad.indexAdapter, revit.indexAdapter, rhino.indexAdapter],
  });
  const app = createApp({ shell, settings, platform, home, archicad, mishaps });
  const plugins = createPlugins({ settings, userData, backend, archicad, revit, rhino, modelIndex });

  const modelLook = createModelLook();
  const unsent = new UnsentMessages(userData);
  const answers = new AnswerLog(userData);
  const agent = createAgent({
    platform,
    home,
    userData,
    env,
    settings,
    windows,
    owner,
    runProcess,
    app,
    backend,
    desktop,
    plugins,
    modelIndex,
    modelLook,
    runs,
    keepRevitExtension: () => !revit.plugin.retirable(),
    moveToTrash: shell.system.moveToTrash,
    unsent,
    answers,
  });
  const { workspaces } = agent.services;
  const sync = createSync({ platform, home, userData, backend, settings, workspaces });
  const models = createModels({
    platform,
    home,
    owner,
    env,
    runProcess,
    workspaces,
    archicad,
    revit,
    rhino,
  });
  unsent.onProblem.on((problem) => {
    for (const { page } of windows.mainWindows()) page.push('UNSENT_PROBLEM', problem);
  });
  unsent.onLeft.on(() => {
    for (const { page } of windows.mainWindows()) page.push('UNSENT_LEFT');
  });
  return {
    shell,
    owner,
    settings,
    windows,
    backend,
    app,
    unsent,
    answers,
    files: createFiles({ home, shell }),
    explorer: createExplorer({
      platform,
      owner,
      moveToTrash: shell.system.moveToTrash,
      onMoved: (from, to) => moveDocumentData(from, to, home),
    }),
    projectFolders: createProjectFolders(shell),
    terminals: createTerminals({ platform, home, owner }),
    updates: createUpdates({ shell, windows, runs, owner }),
    agent,
    runs,
    sync,
    desktop,
    models,
    modelIndex,
    modelLook,
    plugins,
    archicad,
    revit,
    rhino,
  };
}

function onAppReady(core: Core, platform: NodeJS.Platform): void {
  const { shell, owner, windows, updates, plugins, agent } = core;
  if (platform === 'darwin') dressForMac(shell);
  shell.receive(createReceiver(windows, core));
  createBrowserGuards({ shell, platform, webSearch: webSearchAddress(process.env) }).start();
  shell.setMenu(buildAppMenu(windows, NAME, platform));
  const first = windows.createMainWindow();
  agent.start();
  plugins.start(() => agent.services.skills.retryRetirement());

  const startedAt = new Date();
  first.onReadyToShow.once(() => void tidyModelsFolder(shell.app.folders.home, startedAt));
  first.onReadyToShow.once(updates.start);
  const latest = setTimeout(updates.start, UPDATER_LATEST_MS);
  latest.unref();
  owner.own(() => clearTimeout(latest));
  shell.app.onActivate.on(() => {
    if (!windows.currentMainWindow()) windows.createMainWindow();
  });
  // Registered last, so that earlier clean-up listeners still find everything running.
  shell.app.onBeforeQuit.on((question) => {
    if (!question.refused) owner.end();
  });
}

function dressForMac(shell: DesktopShell): void {
  const iconPath = join(shell.app.folders.resources, 'dock.png');
  if (!shell.app.packaged) {
    shell.app.setDockIcon(iconPath);
    // The dock loses an icon that is set while it is still bouncing.
    setTimeout(() => shell.app.setDockIcon(iconPath), DOCK_ICON_AGAIN_MS).unref();
  }
  shell.app.setAboutPanel({ name: NAME, version: shell.app.version, iconPath });
}

/**
 * Stops the parts in this order. The last four are not awaited while the app quits; data that must not be
 * lost is already on disk.
 */
function cleanUp({ desktop, agent, terminals, archicad, revit, rhino, modelIndex }: Core): void {
  desktop.stop();
  agent.stop();
  terminals.stop();
  for (const part of [archicad, revit, rhino, modelIndex]) part.stop().catch(() => {});
}

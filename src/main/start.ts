import { join } from 'node:path';
import { Owner } from '../shared/lifecycle';
import type { DesktopShell } from '../shell/shell';
import { createAgentRuntime } from './agent/agentRuntime';
import { createRunRegistry, type RunRegistry } from './agent/runRegistry';
import { createBlobSync } from './agent/sync/blobSync';
import { createBackend } from './backend';
import { createBrowserGuards } from './browser/guards';
import type { Core } from './core';
import { createExplorer } from './explorer/explorer';
import { createFileServices } from './files/fileServices';
import { openPath } from './files/openPath';
import { createWebReads } from './files/webReads';
import { registerIpcHandlers } from './handlers/registry';
import { webSearchAddress } from './localService';
import { buildAppMenu } from './menu';
import { createModelPreparation } from './models/modelPreparation';
import { createDesktop } from './os/desktop';
import { nativeModuleStatus } from './os/nativeModules';
import { runProcess } from './os/process';
import { createPlugins } from './plugins';
import { createProjectFolders } from './projectFolders/projectFolders';
import { type CoreServices, createServices, standInServices } from './services';
import { SettingsStore } from './settings';
import { createTerminals } from './terminals/terminals';
import { createUpdates } from './updates/updates';
import { createMainWindows } from './windows';

const NAME = 'Dolva';
const WINDOWS_MODEL_ID = 'ai.tarsk.dolva';
const UPDATER_LATEST_MS = 15_000;
const DOCK_ICON_AGAIN_MS = 600;

export interface StartOptions {
  readonly shell: DesktopShell;
  readonly platform: NodeJS.Platform;
  /** Finds the REST root of the hosted service. */
  readonly backendBase?: () => Promise<string>;
  /** Laid over everything else, for tests. */
  readonly services?: Partial<CoreServices>;
}

/** Brings the core up. Answers null in a process that found the app running already. */
export async function startCore(options: StartOptions): Promise<Core | null> {
  const { shell, platform } = options;
  const { home, userData } = shell.app.folders;
  shell.app.setName(NAME);
  if (platform === 'win32') shell.app.setWindowsModelId(WINDOWS_MODEL_ID);
  if (!(await shell.app.takeSingleInstanceLock())) {
    shell.app.quit();
    return null;
  }

  const owner = new Owner('core');
  // What is owned first ends last: until then the other parts may still hand something over.
  owner.own(() => services.stopAllSync());
  const settings = new SettingsStore(userData);
  // Its hold on the quit comes before every other part's clean-up.
  const runs = createRunRegistry(shell);
  runs.startRunRegistry();
  const windows = createMainWindows({
    shell,
    settings,
    platform,
    registerRunWindow: runs.registerRunWindow,
    destroyOverlayWindow: () => services.destroyOverlayWindow(),
  });
  const { anyGateOpen } = runs;
  const desktop = createDesktop({ platform, shell, owner, runProcess, anyGateOpen });
  const backend = createBackend(options.backendBase);
  const agent = createAgentRuntime(
    { settings, windows, platform, home, owner },
    {
      ...desktop,
      ...backend,
      runProcess,
      openPath: (path) => openPath(core, path),
      plugins: () => createPlugins(core),
      anyRunsActive: runs.anyRunsActive,
      keepRevitExtension: () => !services.revitExtensionRetirable(),
    },
  );
  const services: CoreServices = createServices(standInServices({ home }), {
    ...agent,
    ...runs,
    ...backend,
    ...createBlobSync({ platform, home, userData, backend, settings, workspaces: agent }),
    ...createFileServices({ home }),
    ...createWebReads(),
    nativeModuleStatus,
    ...createProjectFolders(shell),
    ...createUpdates({ shell, windows, runs, owner }),
    ...createBrowserGuards({ shell, platform, webSearch: webSearchAddress(process.env) }),
    ...createTerminals({ platform, home, owner }),
    ...createModelPreparation({
      ...{ platform, home, owner, env: process.env, runProcess },
      ensureChatWorkspace: agent.ensureChatWorkspace,
      links: () => services,
    }),
    ...desktop,
    ...createExplorer({ platform, owner, moveToTrash: shell.system.moveToTrash }),
    ...options.services,
  });
  const core: Core = { shell, settings, windows, services, platform, home, owner };

  shell.app.onSecondStart.on(() => {
    const window = windows.currentMainWindow();
    if (window?.state === 'minimized') window.restore();
    window?.focus();
  });
  shell.app.onAllWindowsClosed.on(() => {
    if (platform !== 'darwin') shell.app.quit();
  });
  shell.app.onBeforeQuit.on(() => {
    if (!services.quitHeld()) cleanUp(services);
  });

  await shell.app.ready;
  onAppReady(core, runs.handlers);
  return core;
}

function onAppReady(core: Core, runHandlers: RunRegistry['handlers']): void {
  const { shell, windows, services, platform, owner } = core;
  if (platform === 'darwin') dressForMac(shell);
  registerIpcHandlers(core, [runHandlers]);
  services.installBrowserGuards();
  shell.setMenu(buildAppMenu(windows, NAME, platform));
  const first = windows.createMainWindow();
  services.skillsFolder.start();

  upgradePlugins(core);

  first.onReadyToShow.once(services.setupUpdater);
  const latest = setTimeout(services.setupUpdater, UPDATER_LATEST_MS);
  latest.unref();
  owner.own(() => clearTimeout(latest));
  shell.app.onActivate.on(() => {
    if (!windows.currentMainWindow()) windows.createMainWindow();
  });
  // Registered last, so that every clean-up before it still finds what it cleans.
  shell.app.onBeforeQuit.on(() => {
    if (!services.quitHeld()) owner.end();
  });
}

function dressForMac(shell: DesktopShell): void {
  const iconPath = join(shell.app.folders.resources, 'dock.png');
  if (!shell.app.packaged) {
    shell.app.setDockIcon(iconPath);
    // The dock forgets an icon that is set while it still bounces.
    setTimeout(() => shell.app.setDockIcon(iconPath), DOCK_ICON_AGAIN_MS).unref();
  }
  shell.app.setAboutPanel({ name: NAME, version: shell.app.version, iconPath });
}

/** Brings the CAD plug-ins up to date behind the start; none of them may hold it up or stop it. */
function upgradePlugins({ settings, shell, services }: Core): void {
  const { userData } = shell.app.folders;
  const { skillsFolder } = services;
  const isOn = (key: string) => settings.getSetting(key) === true;
  const failed = (area: string) => (error: unknown) => console.error(area, error);

  let revitUpgradeStarted = false;
  services.onAccessToken((token) => {
    if (token === null) {
      skillsFolder.signedOut();
      return;
    }
    if (revitUpgradeStarted || !isOn('pluginsRevit')) return;
    revitUpgradeStarted = true;
    services
      .upgradeRevitPluginAtSignIn({ userData })
      .then(() => skillsFolder.retryRetirement())
      .catch(failed('[revit] upgrade failed'));
  });

  const upgradeArchicad = async () => {
    const migrated = await services.migrateAddonInstall({ userData });
    if (!migrated) {
      await services.relistAddonManagerEntries({ userData }).catch(failed('[archicad] relist failed'));
    }
    const shapely = migrated?.shapely ?? (await services.shapelyStatus());
    if (shapely.error) console.warn('[archicad] shapely:', shapely.error);
  };
  if (isOn('pluginsArchicad')) upgradeArchicad().catch(failed('[tapir] upgrade failed'));
  if (isOn('pluginsRhino')) services.upgradeRhinoPlugin().catch(failed('[rhino] upgrade failed'));
}

/** The order counts. The last four run on while the app goes; what must not be lost is on the disk already. */
function cleanUp(services: CoreServices): void {
  services.stopKillSwitchPoll();
  services.destroyOverlayWindow();
  services.cancelRunChildren();
  services.skillsFolder.clearForQuit();
  services.killAllTerminals();
  const ignored = () => {};
  services.stopAllArchicadWatches().catch(ignored);
  services.stopAllRevitLiveLinks().catch(ignored);
  services.stopAllRhinoLiveLinks().catch(ignored);
  services.closeProjectIndexes().then(services.stopIndexStore).catch(ignored);
}

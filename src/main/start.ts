import { join } from 'node:path';
import { Owner } from '../shared/lifecycle';
import type { DesktopShell } from '../shell/shell';
import { createAgentRuntime } from './agent/agentRuntime';
import { createRunRegistry, type RunRegistry } from './agent/runRegistry';
import type { Core } from './core';
import { createExplorer } from './explorer/explorer';
import { createFileServices } from './files/fileServices';
import { registerIpcHandlers } from './handlers/registry';
import { buildAppMenu } from './menu';
import { nativeModuleStatus } from './os/nativeModules';
import { createServices, standInServices } from './services';
import { type StartAndQuitServices, standInStartAndQuit } from './services/startAndQuit';
import { SettingsStore } from './settings';
import { createMainWindows } from './windows';

const NAME = 'Dolva';
const WINDOWS_MODEL_ID = 'ai.tarsk.dolva';
const UPDATER_LATEST_MS = 15_000;
const DOCK_ICON_AGAIN_MS = 600;

export interface StartOptions {
  readonly shell: DesktopShell;
  readonly platform: NodeJS.Platform;
  readonly startAndQuit?: StartAndQuitServices;
}

/** Brings the core up. Answers null in a process that found the app running already. */
export async function startCore(options: StartOptions): Promise<Core | null> {
  const { shell, platform, startAndQuit = standInStartAndQuit() } = options;
  const { home, userData } = shell.app.folders;
  shell.app.setName(NAME);
  if (platform === 'win32') shell.app.setWindowsModelId(WINDOWS_MODEL_ID);
  if (!(await shell.app.takeSingleInstanceLock())) {
    shell.app.quit();
    return null;
  }

  const owner = new Owner('core');
  const settings = new SettingsStore(userData);
  // Its hold on the quit comes before every other part's clean-up.
  const runs = createRunRegistry(shell);
  runs.startRunRegistry();
  const windows = createMainWindows({
    shell,
    settings,
    platform,
    registerRunWindow: runs.registerRunWindow,
    destroyOverlayWindow: startAndQuit.destroyOverlayWindow,
  });
  const agent = createAgentRuntime({ settings, platform, home, owner });
  const services = createServices(standInServices({ platform, home }), {
    ...agent,
    ...runs,
    ...createFileServices({ home }),
    nativeModuleStatus,
    ...createExplorer({ platform, owner, moveToTrash: shell.system.moveToTrash }),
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
    if (!runs.quitHeld()) cleanUp(core, startAndQuit);
  });

  await shell.app.ready;
  onAppReady(core, startAndQuit, runs.handlers);
  return core;
}

function onAppReady(
  core: Core,
  startAndQuit: StartAndQuitServices,
  runHandlers: RunRegistry['handlers'],
): void {
  const { shell, windows, services, platform, owner } = core;
  if (platform === 'darwin') dressForMac(shell);
  registerIpcHandlers(core, [runHandlers]);
  startAndQuit.installBrowserGuards();
  shell.setMenu(buildAppMenu(windows, NAME, platform));
  const first = windows.createMainWindow();
  startAndQuit.skillsFolder.start();

  upgradePlugins(core, startAndQuit);

  first.onReadyToShow.once(startAndQuit.setupUpdater);
  const latest = setTimeout(startAndQuit.setupUpdater, UPDATER_LATEST_MS);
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
function upgradePlugins({ settings, shell }: Core, startAndQuit: StartAndQuitServices): void {
  const { userData } = shell.app.folders;
  const { skillsFolder } = startAndQuit;
  const isOn = (key: string) => settings.getSetting(key) === true;
  const failed = (area: string) => (error: unknown) => console.error(area, error);

  let revitUpgradeStarted = false;
  startAndQuit.onAccessToken((token) => {
    if (token === null) {
      skillsFolder.signedOut();
      return;
    }
    if (revitUpgradeStarted || !isOn('pluginsRevit')) return;
    revitUpgradeStarted = true;
    startAndQuit
      .upgradeRevitPluginAtSignIn({ userData })
      .then(() => skillsFolder.retryRetirement())
      .catch(failed('[revit] upgrade failed'));
  });

  const upgradeArchicad = async () => {
    const migrated = await startAndQuit.migrateAddonInstall({ userData });
    if (!migrated) {
      await startAndQuit.relistAddonManagerEntries({ userData }).catch(failed('[archicad] relist failed'));
    }
    const shapely = migrated?.shapely ?? (await startAndQuit.shapelyStatus());
    if (shapely.error) console.warn('[archicad] shapely:', shapely.error);
  };
  if (isOn('pluginsArchicad')) upgradeArchicad().catch(failed('[tapir] upgrade failed'));
  if (isOn('pluginsRhino')) startAndQuit.upgradeRhinoPlugin().catch(failed('[rhino] upgrade failed'));
}

/** The order counts. The last four run on while the app goes; what must not be lost is on the disk already. */
function cleanUp({ services }: Core, startAndQuit: StartAndQuitServices): void {
  startAndQuit.stopKillSwitchPoll();
  startAndQuit.destroyOverlayWindow();
  services.cancelRunChildren();
  startAndQuit.skillsFolder.clearForQuit();
  startAndQuit.killAllTerminals();
  const ignored = () => {};
  startAndQuit.stopAllArchicadWatches().catch(ignored);
  startAndQuit.stopAllRevitLiveLinks().catch(ignored);
  startAndQuit.stopAllRhinoLiveLinks().catch(ignored);
  startAndQuit.closeProjectIndexes().then(startAndQuit.stopIndexStore).catch(ignored);
}

import { readFileSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RevitPluginStatus } from '../../../shared/records/cad';
import { createTaskQueue } from '../../taskQueue';
import type { RevitBridge } from '../bridge';
import type { RevitFacts } from '../facts';
import { isRevitRunning } from '../opening/installs';
import {
  downloadRevitExtension,
  hasRevitExtension,
  revitExtensionFolder,
  revitExtensionRoot,
} from './extension';
import {
  PYREVIT_VERSION,
  readPyRevitInstallRecord,
  revitLibraryPath,
  writePyRevitInstallRecord,
} from './installRecord';
import { createPyRevit, type PyRevitFound, type PyRevitRun, SHORT_RUN_MS, tailLines } from './pyRevit';
import { enableRevitRoutes, matchesFolder, ROUTES_HOST, ROUTES_PORT, readRevitRoutes } from './pyRevitConfig';

const RELOAD_MS = 15_000;
const EXTENSION = 'Dolva';
const DOWNLOAD_FAILED = 'Downloading the Revit extension failed';
/** Settings of pyRevit that let its server respond to this app. */
const SETTINGS: readonly string[] = [
  'routes enable',
  `routes port ${ROUTES_PORT}`,
  'routes coreapi enable',
  'agent disable',
];

type Warn = (warning: string) => void;

/** Manages Dolva's extension inside Revit. All methods throw on failure. */
export interface RevitPlugin {
  status(userData: string, enabled: boolean): Promise<RevitPluginStatus>;
  enable(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  disable(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  upgrade(options: { readonly userData: string }): Promise<void>;
  /** Whether Revit no longer loads the extension from the folder that earlier versions used. */
  retirable(): boolean;
}

/** Manages Dolva's extension, which pyRevit loads into every Revit from a folder that belongs to this app. */
export function createRevitPlugin(
  facts: RevitFacts,
  bridge: Pick<RevitBridge, 'listRevitInstances' | 'revitPost'>,
): RevitPlugin {
  const { platform, home, backend } = facts;
  const onWindows = platform === 'win32';
  const pyRevit = createPyRevit(facts);
  /** Folder in which earlier versions of the app kept the extension, among the agent's scripts. */
  const legacyRevitExtensionRoot = join(home, 'Dolva', '.skills', 'revit', 'extension');
  const revitInstallQueue = createTaskQueue();

  const isRegistered = async (configPath: string, folder: string) =>
    matchesFolder(await readFile(configPath, 'utf8').catch(() => ''), folder);

  const readRevitPluginStatus = async (userData: string, enabled: boolean): Promise<RevitPluginStatus> => {
    const [record, { cli, version, configPath }, revits, instances] = await Promise.all([
      readPyRevitInstallRecord(userData),
      pyRevit.findPyRevit(),
      pyRevit.listRevitAttachments(),
      onWindows ? bridge.listRevitInstances() : [],
    ]);
    const { host, port, enabled: isServing } = await readRevitRoutes(configPath);
    const [first] = instances;
    const document = first?.documents.find(({ active }) => active) ?? first?.documents[0];
    const isExtensionReady =
      hasRevitExtension(userData) && (await isRegistered(configPath, revitExtensionRoot(userData)));
    return {
      enabled,
      installed: cli !== null && isExtensionReady,
      version: PYREVIT_VERSION,
      pyrevit: {
        installed: cli !== null,
        version,
        cli,
        installedBy: record?.installedBy ?? (cli === null ? null : 'existing'),
      },
      libraryPath: revitLibraryPath(userData),
      extensionPath: revitExtensionFolder(userData),
      revits,
      routes: { host, port, enabled: isServing },
      bridge: first
        ? { reachable: true, session: first.session, document: document?.title ?? null, port: first.port }
        : null,
      restartRequired: !first && record?.restartRequired === true && (await isRevitRunning(facts)),
      skillsUpdated: false,
      error: record?.warnings.join(' ') || null,
    };
  };

  const getPyRevit = async (): Promise<{ readonly cli: string; readonly isNew: boolean }> => {
    const present = await pyRevit.findPyRevit();
    if (present.cli !== null) return { cli: present.cli, isNew: false };
    const problem = await pyRevit.installPyRevit();
    if (problem) {
      throw new Error(
        `${problem} The pyRevit installer download is not enabled in this build (its checksum is not pinned yet), and winget is unavailable.`,
      );
    }
    pyRevit.addPyRevitToPath();
    const { cli } = await pyRevit.findPyRevit();
    if (cli !== null) return { cli, isNew: true };
    throw new Error(
      'pyRevit was installed, but its command line tool (pyrevit.exe) was not found. Sign out and in again so the PATH is refreshed, then turn the plugin on again.',
    );
  };

  const attach = async (cli: string, warn: Warn): Promise<void> => {
    const { ok, output } = await pyRevit.runPyRevit(cli, ['attach', 'master', 'default', '--installed']);
    if (ok) return;
    const revits = await pyRevit.listRevitAttachments();
    if (!revits.some(({ attached }) => attached)) {
      throw new Error(`pyRevit could not attach to the installed Revits: ${tailLines(output)}`);
    }
    warn(`pyrevit attach reported an error (${tailLines(output)}); the installer's own attachment stands.`);
  };

  const getExtension = async (userData: string, warn: Warn): Promise<void> => {
    let warning = '';
    await downloadRevitExtension(backend, userData).catch((error: unknown) => {
      warning = `${DOWNLOAD_FAILED}: ${error instanceof Error ? error.message : error}`;
      warn(warning);
    });
    // An extension from an earlier download works as well.
    if (hasRevitExtension(userData)) return;
    const failed = `The Revit extension could not be downloaded to ${revitExtensionFolder(userData)}.`;
    throw new Error(
      [failed, warning, 'Check that you are signed in, then try again.'].filter(Boolean).join(' '),
    );
  };

  const changePaths = (cli: string, change: 'add' | 'forget', folder: string): Promise<PyRevitRun> =>
    pyRevit.runPyRevit(cli, ['extensions', 'paths', change, folder]);

  const registerRevitExtensionFolder = async (cli: string, userData: string): Promise<void> => {
    const { ok, output } = await changePaths(cli, 'add', revitExtensionRoot(userData));
    if (!ok && !/already|exists/i.test(output)) {
      throw new Error(`pyRevit could not register the extension folder: ${tailLines(output)}`);
    }
    await changePaths(cli, 'forget', legacyRevitExtensionRoot);
  };

  const configure = async (cli: string, warn: Warn): Promise<void> => {
    const enabled = await pyRevit.runPyRevit(cli, ['extensions', 'enable', EXTENSION]);
    if (!enabled.ok) {
      warn(
        `pyRevit did not confirm enabling the ${EXTENSION} extension (${tailLines(enabled.output)}); it loads from the registered folder regardless.`,
      );
    }
    for (const setting of SETTINGS) {
      const args = ['configs', ...setting.split(' ')];
      const { ok, output } = await pyRevit.runPyRevit(cli, args, SHORT_RUN_MS);
      if (!ok) warn(`pyrevit ${args.join(' ')} failed (${tailLines(output)}).`);
    }
  };

  /** Makes each running Revit load the extension again. */
  const reloadBridges = async (): Promise<void> => {
    const instances = await bridge.listRevitInstances();
    await Promise.allSettled(instances.map(({ port }) => bridge.revitPost(port, 'reload', {}, RELOAD_MS)));
  };

  const enableRevitPlugin = async (userData: string): Promise<RevitPluginStatus> => {
    if (!onWindows) {
      throw new Error('The Revit plugin runs on Windows only: pyRevit and Revit are Windows applications.');
    }
    const warnings: string[] = [];
    const warn: Warn = (warning) => void warnings.push(warning);
    const before = await readPyRevitInstallRecord(userData);
    await mkdir(revitLibraryPath(userData), { recursive: true });
    const { cli, isNew } = await getPyRevit();
    const { configPath: oldConfigPath } = await pyRevit.findPyRevit();
    const wasServing = before?.wasServing ?? (await readRevitRoutes(oldConfigPath)).enabled;
    pyRevit.addPyRevitToPath();
    await attach(cli, warn);
    await getExtension(userData, warn);
    await registerRevitExtensionFolder(cli, userData);
    await configure(cli, warn);
    // The calls above may have created the settings.
    const { configPath } = await pyRevit.findPyRevit();
    const unwritten = await enableRevitRoutes(configPath);
    if (unwritten) warn(unwritten);
    const { host, port, enabled } = await readRevitRoutes(configPath);
    const restartRequired = await isRevitRunning(facts);
    await reloadBridges();
    await writePyRevitInstallRecord(userData, {
      // If Dolva installed pyRevit earlier, it is now found like any other.
      installedBy: isNew || before?.installedBy === 'dolva' ? 'dolva' : 'existing',
      extensionPath: revitExtensionFolder(userData),
      routes: { host: host ?? ROUTES_HOST, port: port ?? ROUTES_PORT, enabled },
      restartRequired,
      installedAt: new Date().toISOString(),
      warnings,
      wasServing,
    });
    return readRevitPluginStatus(userData, true);
  };

  const disableRevitPlugin = async (userData: string): Promise<RevitPluginStatus> => {
    const record = await readPyRevitInstallRecord(userData);
    const { cli } = await pyRevit.findPyRevit();
    if (cli !== null) {
      await changePaths(cli, 'forget', revitExtensionRoot(userData));
      if (record?.wasServing === false) {
        await pyRevit.runPyRevit(cli, ['configs', 'routes', 'disable'], SHORT_RUN_MS);
      }
    }
    // Warnings from the installation no longer matter.
    if (record)
      await writePyRevitInstallRecord(userData, {
        ...record,
        restartRequired: false,
        warnings: [],
        wasServing: undefined,
      });
    return readRevitPluginStatus(userData, false);
  };

  /**
   * Attaches pyRevit to each Revit that was installed after the plugin was turned on. If no Revit has pyRevit,
   * the user has detached it.
   */
  const attachToNewRevits = async (userData: string, { cli, version }: PyRevitFound): Promise<void> => {
    const revits = await pyRevit.listRevitAttachments();
    const attachedCount = revits.filter(({ attached }) => attached).length;
    if (cli === null || attachedCount === 0 || attachedCount === revits.length) return;
    const record = await readPyRevitInstallRecord(userData);
    const attachedFor = [`pyRevit ${version}`, ...revits.map(({ year }) => year)].join(', ');
    // pyRevit doesn't support the others, or the user has detached them.
    if (record?.attachedFor === attachedFor) return;
    let hasFailed = false;
    await attach(cli, (warning) => {
      hasFailed = true;
      console.warn('[revit]', warning);
    });
    if (record && !hasFailed) await writePyRevitInstallRecord(userData, { ...record, attachedFor });
  };

  /** Removes the warning about a failed download, which would be reported until the next installation. */
  const forgetFailedDownload = async (userData: string): Promise<void> => {
    const record = await readPyRevitInstallRecord(userData);
    if (!record) return;
    const warnings = record.warnings.filter((warning) => !warning.startsWith(DOWNLOAD_FAILED));
    if (warnings.length === record.warnings.length) return;
    await writePyRevitInstallRecord(userData, { ...record, warnings });
  };

  const upgradeRevitPluginAtSignIn = async (userData: string): Promise<void> => {
    const found = await pyRevit.findPyRevit();
    const { cli, configPath } = found;
    // Attached before the download, which may fail.
    await attachToNewRevits(userData, found);
    const hasChanged = await downloadRevitExtension(backend, userData);
    await forgetFailedDownload(userData);
    if (cli !== null && (await isRegistered(configPath, legacyRevitExtensionRoot))) {
      // The running Revit has loaded the extension from its old folder. The next sign-in without a running
      // Revit moves it.
      if (await isRevitRunning(facts)) return;
      await registerRevitExtensionFolder(cli, userData);
      const record = await readPyRevitInstallRecord(userData);
      const extensionPath = revitExtensionFolder(userData);
      if (record) await writePyRevitInstallRecord(userData, { ...record, extensionPath });
    }
    if (hasChanged) await reloadBridges();
  };

  return {
    status: readRevitPluginStatus,
    enable: ({ userData }) => revitInstallQueue(() => enableRevitPlugin(userData)),
    disable: ({ userData }) => revitInstallQueue(() => disableRevitPlugin(userData)),
    async upgrade({ userData }) {
      if (onWindows) await revitInstallQueue(() => upgradeRevitPluginAtSignIn(userData));
    },
    retirable: () =>
      !onWindows || !pyRevit.configPaths.some((path) => mayName(path, legacyRevitExtensionRoot)),
  };
}

/** Whether the settings name a folder. Also true if they exist but can't be read. */
function mayName(configPath: string, folder: string): boolean {
  try {
    return matchesFolder(readFileSync(configPath, 'utf8'), folder);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ENOENT';
  }
}

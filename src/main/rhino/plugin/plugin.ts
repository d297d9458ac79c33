import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { RhinoPluginStatus } from '../../../shared/records/cad';
import { replaceFile } from '../../files/replaceFile';
import { findMacApps } from '../../os/macApps';
import { createTaskQueue } from '../../taskQueue';
import type { RhinoBridge } from '../bridge';
import type { RhinoFacts } from '../facts';

const PACKAGE = 'dolva-rhino';
const MAC_APP = '/Applications/Rhino 8.app';
const MAC_APP_QUERY =
  "kMDItemCFBundleIdentifier == 'com.mcneel.rhinoceros.8' || kMDItemFSName == 'Rhino 8.app'";
const LIST_MS = 5000;

export const rhinoExePath = ({ env }: Pick<RhinoFacts, 'env'>): string =>
  join(env.ProgramFiles || 'C:\\Program Files', 'Rhino 8', 'System', 'Rhino.exe');

/** Returns the path of the installed Rhino 8, or null. */
async function findRhino(facts: RhinoFacts): Promise<string | null> {
  if (facts.platform === 'darwin') {
    if (existsSync(MAC_APP)) return MAC_APP;
    const [app] = await findMacApps(facts.runProcess, MAC_APP_QUERY);
    return app ?? null;
  }
  const program = rhinoExePath(facts);
  return facts.platform === 'win32' && existsSync(program) ? program : null;
}

/** Returns the folder in which Rhino 8 looks for the user's packages. */
function rhinoPackagesFolder({ platform, home, env }: RhinoFacts): string {
  const data =
    platform === 'darwin'
      ? join(home, 'Library', 'Application Support')
      : env.APPDATA || join(home, 'AppData', 'Roaming');
  return join(data, 'McNeel', 'Rhinoceros', 'packages', '8.0');
}

/** Whether a Rhino process exists, with or without the plugin. */
async function isRhinoRunning({ platform, runProcess }: RhinoFacts): Promise<boolean> {
  if (platform === 'darwin') {
    const found = await runProcess({ file: 'pgrep', args: ['-x', 'Rhinoceros'], timeoutMs: LIST_MS });
    return found.exit_code === 0;
  }
  const args = ['/FI', 'IMAGENAME eq Rhino.exe', '/NH'];
  const { stdout } = await runProcess({ file: 'tasklist', args, timeoutMs: LIST_MS });
  return /rhino\.exe/i.test(stdout);
}

/** Manages Dolva's plugin inside Rhino. */
export interface RhinoPlugin {
  status(enabled: boolean): Promise<RhinoPluginStatus>;
  /**
   * Installs the plugin. If it can't be installed on this computer, the reason is in `error` of the result;
   * other failures throw.
   */
  install(): Promise<RhinoPluginStatus>;
  remove(): Promise<RhinoPluginStatus>;
  upgrade(): Promise<void>;
  /** Returns the path of the installed Rhino 8, or null. */
  findRhino(): Promise<string | null>;
  isRhinoPluginInstalled(): Promise<boolean>;
}

/**
 * Installs the plugin in Rhino's package folder. Each version has a subfolder there, and a manifest names the
 * version to load.
 */
export function createRhinoPlugin(
  facts: RhinoFacts,
  { listRhinoInstances }: Pick<RhinoBridge, 'listRhinoInstances'>,
): RhinoPlugin {
  const { shippedPlugin } = facts;
  const packagePath = join(rhinoPackagesFolder(facts), PACKAGE);
  const manifest = join(packagePath, 'manifest.txt');
  const queue = createTaskQueue();

  const shippedRhinoPluginVersion = async () => {
    const names = await readdir(shippedPlugin).catch(() => []);
    return names.find((name) => /^\d+\.\d+\.\d+/.test(name)) ?? null;
  };

  const installedRhinoPluginVersion = async () => {
    const version = (await readFile(manifest, 'utf8').catch(() => '')).trim();
    return version !== '' && existsSync(join(packagePath, version)) ? version : null;
  };

  const status = async (enabled: boolean): Promise<RhinoPluginStatus> => {
    const [version, installedVersion, instances, program] = await Promise.all([
      shippedRhinoPluginVersion(),
      installedRhinoPluginVersion(),
      listRhinoInstances(),
      findRhino(facts),
    ]);
    const [first] = instances;
    return {
      enabled,
      version,
      installedVersion,
      packagePath,
      installed: installedVersion !== null,
      rhino: program !== null,
      restartRequired:
        installedVersion !== null && instances.some((instance) => instance.version !== installedVersion),
      bridge: { running: first !== undefined, version: first?.version ?? null, port: first?.port ?? null },
    };
  };

  const install = async (): Promise<RhinoPluginStatus> => {
    const refuse = async (error: string) => ({ ...(await status(false)), error });
    if (!(await findRhino(facts))) return refuse('Rhino 8 is not installed on this computer.');
    const version = await shippedRhinoPluginVersion();
    if (version === null) return refuse('This build of Dolva has no Rhino plugin in it.');
    await mkdir(packagePath, { recursive: true });
    await copyDiffering(join(shippedPlugin, version), join(packagePath, version));
    // Rhino loads the new version from now on. Until here, a failure leaves the earlier one in use.
    await replaceFile(manifest, Buffer.from(version));
    const others = (await readdir(packagePath)).filter((name) => name !== version && name !== 'manifest.txt');
    await Promise.all(others.map((name) => removeIfFree(join(packagePath, name))));
    const now = await status(true);
    return now.bridge.running ? now : { ...now, restartRequired: await isRhinoRunning(facts) };
  };

  return {
    status,
    install: () => queue(install),
    remove: () =>
      queue(async () => {
        // The manifest goes first: files that a running Rhino has open may stay behind, and must not be
        // loaded again.
        await removeIfFree(manifest);
        await removeIfFree(packagePath);
        return status(false);
      }),
    upgrade: () =>
      queue(async () => {
        const shipped = await shippedRhinoPluginVersion();
        if (shipped !== null && shipped !== (await installedRhinoPluginVersion())) await install();
      }),
    findRhino: () => findRhino(facts),
    isRhinoPluginInstalled: async () => (await installedRhinoPluginVersion()) !== null,
  };
}

/**
 * Copies only files that differ, because Windows doesn't let a plugin be overwritten while Rhino has it
 * loaded.
 */
async function copyDiffering(from: string, to: string): Promise<void> {
  const differs = async (source: string, target: string) => {
    const [sourceBytes, targetBytes] = await Promise.all(
      [source, target].map((path) => readFile(path).catch(() => null)),
    );
    return !sourceBytes || !targetBytes?.equals(sourceBytes);
  };
  await cp(from, to, { recursive: true, verbatimSymlinks: true, filter: differs });
}

const removeIfFree = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});

import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../../shared/isRecord';
import { parsedJson } from '../../../shared/parsedJson';
import { fieldsOf, textOr, textsOf } from '../../../shared/read';
import { replaceFile } from '../../files/replaceFile';
import { revitExtensionFolder } from './extension';
import { ROUTES_HOST, ROUTES_PORT } from './pyRevitConfig';

/** Version of pyRevit for which the extension was made. */
export const PYREVIT_VERSION = '7.0.0.26278';

/** Describes how the plugin was set up. */
export interface PyRevitInstallRecord {
  /** Whether Dolva installed pyRevit or found it. */
  readonly installedBy: 'dolva' | 'existing';
  readonly extensionPath: string;
  readonly routes: { readonly host: string; readonly port: number; readonly enabled: boolean };
  /** Whether a Revit was running during the installation and has to be restarted. */
  readonly restartRequired: boolean;
  readonly installedAt: string;
  readonly warnings: readonly string[];
  /** Version of pyRevit and the installed Revits when it was last attached to new ones. */
  readonly attachedFor?: string | undefined;
  /** Whether pyRevit's server was on before the plugin was turned on. Undefined while the plugin is off. */
  readonly wasServing: boolean | undefined;
}

export const revitLibraryPath = (userData: string) =>
  join(userData, 'plugins', 'revit', `pyrevit-${PYREVIT_VERSION}`);
const placeOf = (userData: string) => join(revitLibraryPath(userData), 'install.json');

/** Returns null unless this version was installed. */
export async function readPyRevitInstallRecord(userData: string): Promise<PyRevitInstallRecord | null> {
  const stored = parsedJson(await readFile(placeOf(userData), 'utf8').catch(() => ''));
  if (!isRecord(stored) || stored.version !== PYREVIT_VERSION) return null;
  const { extensionPath, installedAt, attachedFor, warnings, wasServing } = stored;
  const { host, port, enabled } = fieldsOf(stored.routes);
  return {
    installedBy: stored.installedBy === 'dolva' ? 'dolva' : 'existing',
    extensionPath: typeof extensionPath === 'string' ? extensionPath : revitExtensionFolder(userData),
    routes: {
      host: typeof host === 'string' ? host : ROUTES_HOST,
      port: typeof port === 'number' ? port : ROUTES_PORT,
      enabled: enabled === true,
    },
    restartRequired: stored.restartRequired === true,
    installedAt: textOr(installedAt, ''),
    attachedFor: textOr(attachedFor, undefined),
    wasServing: typeof wasServing === 'boolean' ? wasServing : undefined,
    warnings: textsOf(warnings),
  };
}

export async function writePyRevitInstallRecord(
  userData: string,
  record: PyRevitInstallRecord,
): Promise<void> {
  const libraryPath = revitLibraryPath(userData);
  await mkdir(libraryPath, { recursive: true });
  const stored = { version: PYREVIT_VERSION, libraryPath, ...record };
  await replaceFile(placeOf(userData), Buffer.from(`${JSON.stringify(stored, null, 2)}\n`));
}

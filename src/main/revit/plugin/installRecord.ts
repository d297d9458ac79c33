import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../../shared/isRecord';
import { parsedJson } from '../../../shared/parsedJson';
import { fieldsOf, textOr, textsOf } from '../../../shared/read';
import { replaceFile } from '../../files/replaceFile';
import { revitExtensionFolder } from './extension';
import { type ChangedSetting, ROUTES_HOST, ROUTES_PORT } from './pyRevitConfig';

/** The pyRevit that the extension was made for. */
export const PYREVIT_VERSION = '7.0.0.26278';

/** How the plug-in was set up. */
export interface PyRevitInstallRecord {
  /** Whether Dolva brought pyRevit, or found it. */
  readonly installedBy: 'dolva' | 'existing';
  readonly extensionPath: string;
  readonly routes: { readonly host: string; readonly port: number; readonly enabled: boolean };
  /** A Revit was running at that time. */
  readonly restartRequired: boolean;
  readonly installedAt: string;
  readonly warnings: readonly string[];
  /** What has to be given back when the plug-in is switched off. */
  readonly settings: readonly ChangedSetting[];
}

export const revitLibraryPath = (userData: string) =>
  join(userData, 'plugins', 'revit', `pyrevit-${PYREVIT_VERSION}`);
const placeOf = (userData: string) => join(revitLibraryPath(userData), 'install.json');

/** Null unless this version was installed. */
export async function readPyRevitInstallRecord(userData: string): Promise<PyRevitInstallRecord | null> {
  const stored = parsedJson(await readFile(placeOf(userData), 'utf8').catch(() => ''));
  if (!isRecord(stored) || stored.version !== PYREVIT_VERSION) return null;
  const { extensionPath, installedAt, warnings } = stored;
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
    // Only this file's `writePyRevitInstallRecord` writes them; earlier versions didn't.
    settings: Array.isArray(stored.settings) ? (stored.settings as readonly ChangedSetting[]) : [],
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

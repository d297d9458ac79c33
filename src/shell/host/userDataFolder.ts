import fs, { cpSync, existsSync, mkdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Returns the folder of the app's settings, profiles and databases. */
export function findUserDataFolder(platform: NodeJS.Platform, home: string, env: NodeJS.ProcessEnv): string {
  if (env.DOLVA_USER_DATA) return env.DOLVA_USER_DATA;
  if (platform === 'darwin') return join(home, 'Library', 'Application Support', 'Dolva');
  if (platform !== 'win32') return join(env.XDG_CONFIG_HOME || join(home, '.config'), 'Dolva');
  // %APPDATA% isn't used, because offices often store it on a server, where databases break, and copy it at
  // each sign-in.
  const folder = join(env.LOCALAPPDATA || join(home, 'AppData', 'Local'), 'Dolva', 'data');
  const former = join(env.APPDATA || join(home, 'AppData', 'Roaming'), 'Dolva');
  return existsSync(folder) || !existsSync(former) || moveFolder(former, folder) ? folder : former;
}

/**
 * Returns false if the folder could not be moved, for example because an earlier version of the app is using
 * it.
 */
function moveFolder(from: string, to: string): boolean {
  mkdirSync(dirname(to), { recursive: true });
  try {
    fs.renameSync(from, to);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') return false;
  }
  const part = `${to}.part`;
  try {
    rmSync(part, { recursive: true, force: true });
    cpSync(from, part, { recursive: true });
    fs.renameSync(part, to);
  } catch (error) {
    console.warn(`[shell] ${from} could not be moved to ${to}:`, error);
    return false;
  }
  try {
    rmSync(from, { recursive: true, force: true, maxRetries: 5 });
  } catch {
    // Files that remain there aren't used any more.
  }
  return true;
}

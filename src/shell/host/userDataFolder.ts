import { join } from 'node:path';

/** Returns the folder of the app's settings, profiles and databases. */
export function findUserDataFolder(platform: NodeJS.Platform, home: string, env: NodeJS.ProcessEnv): string {
  if (env.DOLVA_USER_DATA) return env.DOLVA_USER_DATA;
  if (platform === 'darwin') return join(home, 'Library', 'Application Support', 'Dolva');
  if (platform !== 'win32') return join(env.XDG_CONFIG_HOME || join(home, '.config'), 'Dolva');
  // %APPDATA% isn't used, because offices often store it on a server, where databases break, and copy it at
  // each sign-in.
  return join(env.LOCALAPPDATA || join(home, 'AppData', 'Local'), 'Dolva', 'data');
}

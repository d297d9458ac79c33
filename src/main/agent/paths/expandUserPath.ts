import { join } from 'node:path';
import { expandHome } from '../../../shell/expandHome';

/** Reads the home folder and variables in a path as the shells of all systems write them. */
export function expandUserPath(text: string, home: string, env: NodeJS.ProcessEnv): string {
  return expandHome(text.trim(), home)
    .replace(/%([\w().-]+)%/g, (all, name) => env[name] ?? all)
    .replace(/^\$(?:HOME|env:USERPROFILE)(?:$|[/\\]+(.*)$)/s, (_all, rest = '') => join(home, rest));
}

import { join } from 'node:path';
import { expandHome } from '../../../shell/expandHome';

/** Expands the home folder and environment variables in a path, in the notations of all common shells. */
export function expandUserPath(text: string, home: string, env: NodeJS.ProcessEnv): string {
  return expandHome(text.trim(), home)
    .replace(/%([\w().-]+)%/g, (all, name) => env[name] ?? all)
    .replace(/^\$(?:HOME|env:USERPROFILE)(?:$|[/\\]+(.*)$)/s, (_all, rest = '') => join(home, rest));
}

import { join } from 'node:path';
import { expandHome } from '../../../shell/expandHome';

/**
 * Expands the home folder and environment variables in a path, in the notations of all common shells. Within a
 * name, "%" is an ordinary character.
 */
export function expandUserPath(text: string, home: string, env: NodeJS.ProcessEnv): string {
  return expandHome(text, home)
    .replace(/(?<![^/\\])%([\w().-]+)%(?![^/\\])/g, (all, name) => env[name] ?? all)
    .replace(/^\$(?:HOME|env:USERPROFILE)(?:$|[/\\]+(.*)$)/s, (_all, rest = '') => join(home, rest));
}

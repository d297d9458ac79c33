import { join } from 'node:path';

/** Reads the home folder and variables in a path as the shells of all systems write them. */
export function expandUserPath(text: string, home: string, env: NodeJS.ProcessEnv): string {
  return text
    .trim()
    .replace(/^~(?:$|[/\\](.*)$)/s, (_all, rest = '') => join(home, rest))
    .replace(/%([\w().-]+)%/g, (all, name) => env[name] ?? all)
    .replace(/^\$(?:HOME|env:USERPROFILE)(?:$|[/\\]+(.*)$)/s, (_all, rest = '') => join(home, rest));
}

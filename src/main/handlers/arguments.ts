import { join } from 'node:path';
import { expandHome } from '../../shell/expandHome';

/**
 * Returns a value from a page as a string. Values that pages send have not been checked before they reach a
 * handler.
 */
export function textOf(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}

/**
 * Expands the home folder and environment variables in a path, in the notations of all common shells. Within a
 * name, "%" is an ordinary character.
 */
export function expandUserPath(text: string, home: string, env: NodeJS.ProcessEnv): string {
  return expandHome(text, home)
    .replace(/(?<![^/\\])%([\w().-]+)%(?![^/\\])/g, (all, name) => env[name] ?? all)
    .replace(/^\$(?:HOME|env:USERPROFILE)(?:$|[/\\]+(.*)$)/s, (_all, rest = '') => join(home, rest));
}

/**
 * Returns a function that reads a document's path from a page. It expands "~" and variables here, so that the
 * code behind the handlers gets plain paths.
 */
export const documentPaths =
  ({ home, env }: { readonly home: string; readonly env: NodeJS.ProcessEnv }) =>
  (value: unknown): string =>
    expandUserPath(textOf(value).trim(), home, env);

export function limitOf(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}

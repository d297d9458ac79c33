import { expandUserPath } from '../agent/paths/expandUserPath';

/** Shapes for what pages pass, which nothing has checked on its way here. */

export function textOf(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}

/** Reads the paths of documents, in which people may write "~" and variables. Nobody behind a handler has to. */
export const documentPaths =
  ({ home, env }: { readonly home: string; readonly env: NodeJS.ProcessEnv }) =>
  (value: unknown): string =>
    expandUserPath(textOf(value), home, env);

export function limitOf(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}

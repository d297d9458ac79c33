import { sep } from 'node:path';

const inJson = (text: string) => JSON.stringify(text).slice(1, -1);

/**
 * Returns a copy of a tool's output in which `name` replaces the beginning of paths. The rest of each path
 * has slashes, as on Linux.
 */
export function plainPaths(output: unknown, beginning: string, name: string) {
  const json = JSON.stringify(output ?? null).replaceAll(inJson(beginning), name);
  return JSON.parse(json.replaceAll(inJson(sep), '/'));
}

import type { ModelLoader } from '../preparedModel';

const loaders: readonly ModelLoader[] = [];

/** The loader for a prepared file, by the lower-case extension of its path without the dot. */
export function loaderForPath(extension: string): ModelLoader | undefined {
  return loaders.find((loader) => loader.exts.includes(extension));
}

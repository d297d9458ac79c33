import { readFileBytes } from '../../app/files/fileBytes';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** The path or the web address of a file in the model's folder, or below it. */
export function fileBesideModel(model: string, name: string): string {
  if (!isHttpUrl(model)) return model.replace(/[^/\\]*$/, '') + name;
  return new URL(name.split('/').map(encodeURIComponent).join('/'), model).href;
}

/**
 * Reads a file that a model names: the first of these that lies in its folder, or below it. Null for all others,
 * since a model that somebody sent must neither look into other folders nor tell the web that it was opened.
 */
export async function readBesideModel(
  model: string | undefined,
  references: readonly string[],
  signal?: AbortSignal,
): Promise<Blob | null> {
  for (const reference of references) {
    const name = nameBelow(reference);
    if (model === undefined || name === null || signal?.aborted) continue;
    try {
      return new Blob([await readFileBytes(fileBesideModel(model, name), signal)]);
    } catch {
      // It isn't there.
    }
  }
  return null;
}

function nameBelow(reference: string): string | null {
  const path = reference.replaceAll('\\', '/');
  if (/^(?:[a-z][a-z\d+.-]*:|\/)/i.test(path)) return null;
  const parts: string[] = [];
  for (const part of path.split('/')) {
    if (part === '..' && parts.pop() === undefined) return null;
    if (part !== '' && part !== '.' && part !== '..') parts.push(part);
  }
  return parts.length > 0 ? parts.join('/') : null;
}

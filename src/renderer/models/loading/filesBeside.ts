import { readFileBytes } from '../../app/files/fileBytes';
import { isHttpUrl } from '../../app/tabs/tabKinds';

/** Returns the path or web address of a file in the model's folder or a folder below it. */
export function fileBesideModel(model: string, name: string): string {
  if (!isHttpUrl(model)) return model.replace(/[^/\\]*$/, '') + name;
  return new URL(name.split('/').map(encodeURIComponent).join('/'), model).href;
}

/**
 * Reads a file that a model refers to. Returns the first one that exists in the model's folder or below it,
 * or null. Other places are never read: a model from somebody else must not access other folders or reveal on
 * the web that it was opened.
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
      // The file doesn't exist here, so the next reference is tried.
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

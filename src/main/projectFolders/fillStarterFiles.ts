import { lstat } from 'node:fs/promises';
import { isAbsolute, join, resolve } from 'node:path';
import { validateFileName } from '../../shared/fileNames';
import { fieldsOf } from '../../shared/read';
import type { TemplateFillResult } from '../../shared/records/files';
import { replaceFile } from '../files/replaceFile';

const MAX_BYTES = 256 * 1024 * 1024;

/**
 * Writes content to the empty starter files of a folder that was just created. Other files are never changed.
 */
export async function fillStarterFiles(
  justCreated: Set<string>,
  request: unknown,
): Promise<TemplateFillResult> {
  const { dir, files } = fieldsOf(request);
  if (typeof dir !== 'string' || !isAbsolute(dir) || !Array.isArray(files)) {
    return { written: [], error: 'Invalid request.' };
  }
  const folder = resolve(dir);
  if (!justCreated.has(folder)) {
    return { written: [], error: 'That folder was not just created as a project.' };
  }
  const written: string[] = [];
  const problems: string[] = [];
  for (const file of files) {
    const { name, bytes } = fieldsOf(file);
    if (typeof name !== 'string' || !validateFileName(name).ok) {
      problems.push('A file name is not valid.');
      continue;
    }
    const problem = await fill(folder, name, bytes);
    if (problem === null) written.push(name);
    else problems.push(problem);
  }
  const [error] = problems;
  if (error !== undefined) return { written, error };
  justCreated.delete(folder);
  return { written };
}

/**
 * Fills a starter file. Returns null, or the reason why it could not be filled. The file then stays empty, so
 * that it can be retried.
 */
async function fill(folder: string, name: string, bytes: unknown): Promise<string | null> {
  if (!(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > MAX_BYTES) {
    return `${name}: the content is empty or too large.`;
  }
  const target = join(folder, name);
  const check = async () => {
    // While a large file is being written, another program may have saved something at the same path.
    const found = await lstat(target);
    if (!found.isFile() || found.size > 0) throw new Error(`${name} already has content.`);
  };
  try {
    await replaceFile(target, bytes, check);
    return null;
  } catch (error) {
    return (error as Error).message || `Could not write ${name}.`;
  }
}

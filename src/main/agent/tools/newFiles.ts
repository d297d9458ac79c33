import { mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { errorCodeOf } from '../../../node/errorCodeOf';
import { kindAt } from '../../../shell/kindAt';
import { suffixedName } from '../../../shell/suffixedName';
import { isWithinPath } from '../../files/paths';
import { type FileContent, writeNewFile } from '../../files/writeNewFile';
import { ToolError } from '../../os/toolError';
import type { ToolServices } from './tool';
import type { ToolCall } from './toolCall';

/**
 * Returns the path that a tool is about to write to. Throws if the project folder around it was moved or
 * renamed: writing would create the folder again, and the project would look empty.
 */
export async function requireRoot(
  path: string,
  { context }: ToolCall,
  { workspaces }: ToolServices,
): Promise<string> {
  // The folder of a chat is only used by Dolva, so it can be created at any time.
  if (isWithinPath(path, workspaces.chatWorkspacePaths(context.chat_id).root)) return path;
  const folders = context.roots
    .filter((root) => isWithinPath(path, root))
    // A root may be an attached file.
    .map((root) => (root === path ? dirname(root) : root));
  const kinds = await Promise.all(folders.map(kindAt));
  if (folders.length === 0 || kinds.some((kind) => kind !== null)) return path;
  throw new ToolError(
    'exec_failed',
    `The folder ${folders[0]} does not exist any more. It may have been moved or renamed, so nothing was written.`,
  );
}

/** Saves a new file. Throws if the path exists, because there would be no backup of the replaced file. */
export async function saveNewFile(path: string, content: FileContent): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  try {
    await writeNewFile(path, content);
  } catch (error) {
    if (errorCodeOf(error) !== 'EEXIST') throw error;
    throw new ToolError(
      'exec_failed',
      `${path} already exists and was kept. Use a free name: ${await freePath(path)}`,
    );
  }
}

/** Returns the path with the lowest number after its name that is still free, such as "Doors (2).xlsx". */
export async function freePath(path: string): Promise<string> {
  for (let number = 2; ; number += 1) {
    const candidate = join(dirname(path), suffixedName(basename(path), ` (${number})`));
    if ((await kindAt(candidate)) === null) return candidate;
  }
}

import { isRecord } from './isRecord';
import type { CommandFile } from './records/commands';

/** Valid names of commands, without the slash that the user types first. */
export const USER_COMMAND_NAME_PATTERN = /^[a-z0-9][a-z0-9-]{0,39}$/;
export const USER_COMMAND_TITLE_LIMIT = 80;
export const USER_COMMAND_DESCRIPTION_LIMIT = 300;
export const USER_COMMAND_TEXT_LIMIT = 20_000;
export const USER_COMMAND_LIMIT = 100;
export const USER_COMMANDS_FULL = `You can keep up to ${USER_COMMAND_LIMIT} commands. Delete one to make room.`;
export const COMMAND_FILE_LIMIT = 20;
export const DEFAULT_COMMAND_ICON = 'Sparkles';

const FILE_NAME_LIMIT = 200;

/** Returns the text as a single line of limited length, or an empty string if the value isn't a string. */
export function cleanCommandText(value: unknown, limit: number): string {
  if (typeof value !== 'string') return '';
  return value
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim()
    .slice(0, limit);
}

/**
 * Adds the files that a command doesn't have yet, up to the limit. `leftOut` is the number of files beyond
 * it.
 */
export function attachFiles(
  attached: readonly CommandFile[],
  more: readonly CommandFile[],
): { readonly files: readonly CommandFile[]; readonly leftOut: number } {
  const known = new Set(attached.map((file) => file.local_path));
  const fresh = more.filter(({ local_path }) => !known.has(local_path) && known.add(local_path));
  const files = [...attached, ...fresh].slice(0, COMMAND_FILE_LIMIT);
  return { files, leftOut: attached.length + fresh.length - files.length };
}

/** Returns the valid files in a list that hasn't been checked yet. */
export function readCommandFiles(value: unknown): readonly CommandFile[] {
  const files = Array.isArray(value) ? value.map(readCommandFile).filter((file) => file !== null) : [];
  return attachFiles([], files).files;
}

function readCommandFile(value: unknown): CommandFile | null {
  if (!isRecord(value) || typeof value.local_path !== 'string' || !value.local_path.trim()) return null;
  const { name, local_path, size } = value;
  return {
    name:
      cleanCommandText(name, FILE_NAME_LIMIT) || (local_path.split(/[/\\]/).findLast(Boolean) ?? local_path),
    local_path,
    size: typeof size === 'number' && size >= 0 ? size : null,
  };
}

import { lstat } from 'node:fs/promises';
import { binaryKindOf } from '../../shared/binaryFiles';
import { NO_FILE, type SavedTable, type TextWindow } from '../../shared/records/fileTools';
import { code } from './markdown';
import { onlyReads } from './onlyReads';
import type { WrittenFile } from './outcomes';
import { type Turn, Unable } from './Turn';

/** Matches commands that plainly delete or overwrite files. Other commands may do so as well. */
const DESTRUCTIVE =
  /(?:^|[\s;&|(])(?:rm|mv|del|move|(?:remove|move)-item)\s|(?<![\d&>=-])>(?![>&=]|\s*\/dev\/null)/i;

/** Asks the user for consent to a command, unless it only reads. `purpose` says what it does, in the agent's words. */
export async function approveCommand(turn: Turn, command: string, purpose?: string): Promise<boolean> {
  if (await onlyReads(command, turn)) return true;
  return turn.approve(DESTRUCTIVE.test(command) ? 'destructive_shell' : 'shell', command, purpose);
}

/** State of a file before the agent writes it. */
export interface FormerFile {
  readonly version: string;
  readonly lines: number;
  /** Whether the file is so long that it has even more lines. */
  readonly hasMore: boolean;
}

/** Looks at a file that the agent wants to write. Throws if it must not be replaced. `own` is the agent's own table. */
export async function formerFileAt(turn: Turn, file: string, own?: SavedTable): Promise<FormerFile> {
  const name = code(turn.workplace.nameOf(file));
  // Windows would sign in to a foreign computer. The app refuses such a path when it is asked to read it.
  const isThere =
    turn.workplace.isForeign(file) ||
    (await lstat(file).then(
      () => true,
      () => false,
    ));
  if (!isThere) return { version: NO_FILE, lines: 0, hasMore: false };
  if (own) return { version: own.version, lines: own.rows, hasMore: false };
  const kind = binaryKindOf(file);
  if (kind !== null) throw new Unable(`${name} exists, and I never replace ${kind}. Choose another name.`);
  const about = { purpose: `read ${name}` };
  const text = await turn.use<TextWindow>('read_file', { path: file, limit: MAX_LINES }, about);
  return { version: text.version, lines: text.total_lines, hasMore: text.truncated };
}

const MAX_LINES = 20_000;

/** Asks the user for consent to write a file, and says how much of an existing file is replaced. */
export function approveWriting(
  turn: Turn,
  file: string,
  content: string,
  { version, lines, hasMore }: FormerFile,
): Promise<boolean> {
  const name = turn.workplace.nameOf(file);
  if (version === NO_FILE) return turn.approve('write_file', `Write the new file ${name}:\n\n${content}`);
  const exactly = lines === 1 ? 'the only line' : `the ${lines} lines`;
  const what = hasMore ? `all lines (${lines} or more)` : exactly;
  const rest = lineCount(content);
  const intent = `Replace ${what} of ${name} with ${rest === 1 ? 'this one' : `these ${rest}`}:`;
  return turn.approve('replace_file', `${intent}\n\n${content}`);
}

/** Writes a text file with the user's consent, and returns null if the user declines. */
export async function writeText(turn: Turn, file: string, content: string, former: FormerFile) {
  if (!(await approveWriting(turn, file, content, former))) return null;
  // Applying the diff ends the last line, so that line isn't ended here.
  const diff = `+${content.replace(/\r?\n$/, '').replaceAll('\n', '\n+')}`;
  const operation = { type: 'create_file', path: file, diff, version: former.version } as const;
  return turn.patch(operation, `write ${code(turn.workplace.nameOf(file))}`);
}

/** Returns the number of lines in a text. A line break at the end doesn't start another line. */
export function lineCount(text: string): number {
  return text === '' ? 0 : text.replace(/\n$/, '').split('\n').length;
}

/**
 * Changes a text file with the user's consent, and returns null if the user declines. `edit` returns the diff for a
 * content. If the file was saved meanwhile, `edit` is called again: other changes are kept, but the user must get the
 * change that they have seen.
 */
export async function changeFile(
  turn: Turn,
  file: string,
  edit: (content: string) => string,
): Promise<(WrittenFile & { readonly before: string }) | null> {
  const name = code(turn.workplace.nameOf(file));
  const read = async () => {
    const about = { purpose: `read ${name}`, detail: file };
    const text = await turn.use<TextWindow>('read_file', { path: file, limit: MAX_LINES }, about);
    if (text.truncated) throw new Unable(`${name} is too long for me to change.`);
    return { diff: edit(text.content), version: text.version };
  };
  const seen = await read();
  const write = async (version: string) => {
    const operation = { type: 'update_file', path: file, diff: `@@\n${seen.diff}`, version } as const;
    return { ...(await turn.patch(operation, `change ${name}`)), before: version };
  };
  const intent = `Change ${turn.workplace.nameOf(file)}.`;
  if (!(await turn.approve('write_file', `${intent}\n\n${beforeAndAfter(seen.diff)}`))) return null;
  try {
    return await write(seen.version);
  } catch (error) {
    if (!(error instanceof Unable)) throw error;
    const now = await read();
    if (now.version === seen.version) throw error;
    if (now.diff === seen.diff) return write(now.version);
    throw new Unable(`${name} was changed in the meantime, so I didn’t change it. Read it again.`);
  }
}

/** Returns the lines that a diff removes and adds as two texts, because few users have ever seen a diff. */
function beforeAndAfter(diff: string): string {
  const linesWith = (sign: string) =>
    diff
      .split('\n')
      .flatMap((line) => (line.startsWith(sign) ? line.slice(1) : []))
      .join('\n');
  return `Before:\n${linesWith('-')}\n\nAfter:\n${linesWith('+') || '(deleted)'}`;
}

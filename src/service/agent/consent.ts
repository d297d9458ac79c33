import { readFile } from 'node:fs/promises';
import { realPathOf } from '../../node/realPathOf';
import { binaryKindOf } from '../../shared/binaryFiles';
import { NO_FILE, type TextWindow } from '../../shared/records/fileTools';
import { riskOf } from './commandRisk';
import { isThere } from './findPath';
import { code, count } from './markdown';
import type { WrittenFile } from './outcomes';
import { type Turn, Unable } from './Turn';
import { holdsSecrets } from './thinking/secrets';

const SHELL_SCRIPT = /\.(?:sh|ps1|bat|cmd)$/i;
const OTHER_SCRIPT = /\.(?:py|[cm]?js|vbs)$/i;

/** Asks the user for consent to a command. `written` contains the files that the run has written before. */
export async function approveCommand(
  turn: Turn,
  command: string,
  written: Iterable<string> = [],
): Promise<boolean> {
  const { workplace } = turn;
  const words = command.match(/"[^"]+"|'[^']+'|[^\s"';&|()<>]+/g) ?? [];
  const names = words.map((word) => word.replace(/^["']|["']$/g, ''));
  const named = names.map((name) => workplace.resolve(name));
  // The command may first change to the folder of a file.
  const cd = names.findIndex((name) => /^cd$/i.test(name));
  const inside = cd < 0 ? [] : names.map((name) => workplace.resolve(`${names[cd + 1]}/${name}`));
  const others = [...written].filter((path) => command.includes(workplace.fileNameOf(path)));
  const paths = [...new Set([...named, ...inside, ...others])].filter((path) => !workplace.isForeign(path));
  // The name of a script doesn't show what the script does.
  const codeIn = async (scripts: RegExp) => {
    const files = paths.filter((path) => scripts.test(path));
    const texts = await Promise.all(files.map((path) => readFile(path, 'utf8').catch(() => '')));
    return texts.join('\n');
  };
  const commands = `${command}\n${await codeIn(SHELL_SCRIPT)}`;
  let risk = riskOf(commands, await codeIn(OTHER_SCRIPT));
  if (risk === 'shell') {
    // A link with a harmless name may lead to a file with passwords or keys.
    const targets = await Promise.all(paths.map((path) => realPathOf(path).catch(() => path)));
    if (targets.some(holdsSecrets)) risk = 'unclear_shell';
  }
  return turn.approve(risk, command);
}

/** State of a file before the agent writes it. */
export interface FormerFile {
  readonly version: string;
  readonly lines: number;
  /** Whether the file is so long that it has even more lines. */
  readonly hasMore: boolean;
}

/** Looks at a file that the agent wants to write. Throws if it exists and must not be replaced. */
export async function formerFileAt(turn: Turn, file: string): Promise<FormerFile> {
  const name = code(turn.workplace.nameOf(file));
  if (!(await isThere(turn, file))) return { version: NO_FILE, lines: 0, hasMore: false };
  const kind = binaryKindOf(file);
  if (kind !== null) {
    throw new Unable(`${name} already exists, and I never replace ${kind}. Choose another name.`);
  }
  const { version, total_lines, truncated } = await turn.use<TextWindow>(
    'read_file',
    { path: file, limit: MAX_LINES },
    { purpose: `read ${name}` },
  );
  return { version, lines: total_lines, hasMore: truncated };
}

const MAX_LINES = 20_000;

/** Asks the user for consent to write a file, and says how much of an existing file is replaced. */
export function approveWriting(
  turn: Turn,
  file: string,
  content: string,
  { version, lines, hasMore }: FormerFile,
): Promise<boolean> {
  if (version === NO_FILE) return turn.approve('write_file', `Write the new file ${file}:\n\n${content}`);
  const what = hasMore ? `all lines (${lines} or more)` : `the ${count(lines, 'line')}`;
  const rest = lineCount(content);
  const intent = `Replace ${what} of ${file} with ${rest === 1 ? 'this one' : `these ${rest}`}:`;
  return turn.approve('replace_file', `${intent}\n\n${content}`);
}

/** Returns the number of lines in a text. A line break at the end doesn't start another line. */
export function lineCount(text: string): number {
  return text === '' ? 0 : text.replace(/\n$/, '').split('\n').length;
}

/** A change of a text file, as a diff and as the question for consent shows it. */
export interface Edit {
  readonly diff: string;
  readonly shown: string;
}

/**
 * Changes a text file with the user's consent, and returns null if the user declines. If the file was saved
 * meanwhile, `edit` is called again: other changes are kept, but the user must get the change that they have
 * seen.
 */
export async function changeFile(
  turn: Turn,
  file: string,
  edit: (content: string) => Edit,
): Promise<(WrittenFile & { readonly before: string }) | null> {
  const name = code(turn.workplace.nameOf(file));
  const read = async () => {
    const about = { purpose: `read ${name}`, detail: file };
    const text = await turn.use<TextWindow>('read_file', { path: file, limit: MAX_LINES }, about);
    if (text.truncated) throw new Unable(`${name} is too long for me to change.`);
    try {
      return { ...edit(text.content), version: text.version };
    } catch (error) {
      // Says that lines may be missing because another program is still writing the file.
      throw error instanceof Unable && text.note ? new Unable(`${error.message} ${text.note}.`) : error;
    }
  };
  const write = async ({ diff, version }: { readonly diff: string; readonly version: string }) => {
    const operation = { type: 'update_file', path: file, diff, version } as const;
    return { ...(await turn.patch(operation, `change ${name}`)), before: version };
  };
  const seen = await read();
  if (!(await turn.approve('write_file', seen.shown))) return null;
  try {
    return await write(seen);
  } catch (error) {
    if (!(error instanceof Unable)) throw error;
    const now = await read();
    if (now.version === seen.version) throw error;
    if (now.diff === seen.diff) return write(now);
    throw new Unable(`${name} was changed in the meantime, so I didn’t change it. Read it again.`);
  }
}

import { foldedText } from '../../shared/foldedText';
import type { FolderList } from '../../shared/records/fileTools';
import { code } from './markdown';
import { type Turn, Unable } from './Turn';

const DEPTH = 10;

/**
 * Returns the paths of the files in the project whose names begin with `name`, as far as a single listing
 * reaches. Without a name, a large project has many more files than the listing. `lookedFor` is shown in the chat,
 * and is empty if no particular file is sought.
 */
export async function projectFiles(turn: Turn, lookedFor: string, name?: string): Promise<readonly string[]> {
  const { entries } = await turn.use<FolderList>(
    'list_dir',
    { path: turn.workplace.folder, depth: DEPTH, name },
    { purpose: 'look through the project', detail: lookedFor, shownAs: 'search_files' },
  );
  return entries.filter(({ kind }) => kind === 'file').map(({ path }) => path);
}

/** People type either apostrophe, whichever the name of the file has. */
const APOSTROPHE = /['‘’]/;

/** Returns a path in a form that can be compared with what the user wrote. */
const wayOf = (path: string) =>
  foldedText(path.replaceAll('\\', '/')).replace(new RegExp(APOSTROPHE, 'g'), "'");

/**
 * Returns the files to which a name or the end of a path fits. An open file comes first, even outside the
 * project. The extension may be missing.
 */
export async function filesNamed(turn: Turn, written: string): Promise<readonly string[]> {
  const end = `/${wayOf(written)}`;
  const isMeant = (path: string) => wayOf(path).endsWith(end);
  const open = turn.workplace.openFiles.find(isMeant);
  if (open !== undefined) return [open];
  const beginning = written.split(/[\\/]/).at(-1)?.split(APOSTROPHE)[0];
  const files = await projectFiles(turn, written, beginning || undefined);
  const named = files.filter(isMeant);
  if (named.length > 0) return named;
  return files.filter((path) =>
    wayOf(path)
      .replace(/\.[^./]+$/, '')
      .endsWith(end),
  );
}

/**
 * Finds the file that the user means. Asks if several have the name, and ends the turn if none has. `example` is a
 * request with a file's name, for users who may have written more than a name.
 */
export async function findFile(turn: Turn, written: string, example?: string): Promise<string> {
  const { workplace } = turn;
  const exact = workplace.resolve(written);
  // Such a path is already complete.
  if (/^(?:[~.\\/]|[a-z]:)/i.test(written)) return exact;
  const found = await filesNamed(turn, written);
  // Listings leave out hidden files, and may not reach all folders.
  if (found.length === 0 && !(await isThere(turn, exact))) throw missingFile(written, example);
  const [first = exact] = found;
  if (found.length <= 1 || found.includes(exact)) return found.includes(exact) ? exact : first;
  const names = found.map((path) => workplace.nameOf(path));
  const chosen = found[names.indexOf(await turn.ask(`Which ${written} do you mean?`, names))];
  if (chosen === undefined) throw new Unable('That isn’t one of these files.');
  return chosen;
}

const CONNECTING = /\s(?:of|in|into|to|at|on|from|and|or|as|with|after|before|instead)\s/i;

/** Whether a part of a message is in quotes. */
export function isQuoted(message: string, part: string): boolean {
  return /["“”„«»'‘’`]/.test(message.charAt(message.lastIndexOf(part) - 1));
}

/**
 * Whether a name may be more than that, such as "last line of notes.txt". A name in quotes is always only a
 * name.
 */
export function isVagueName(message: string, name: string): boolean {
  return CONNECTING.test(name) && !isQuoted(message, name);
}

/**
 * Returns the path under which the app finds a file or folder, or null if there is none. The app also finds names
 * that only look the same, such as those with blanks at their end.
 */
export async function findPath(turn: Turn, path: string): Promise<string | null> {
  const name = turn.workplace.nameOf(path);
  // Shown to the user as a search, because no folder is listed.
  const about = {
    purpose: `look for ${code(name)}`,
    detail: name,
    shownAs: 'search_files',
    otherwise: null,
  };
  const found = await turn.use<FolderList | null>('list_dir', { path, depth: 0 }, about);
  return found && (found.entries[0]?.path ?? path);
}

/** Whether there is a file or folder with this path. */
export async function isThere(turn: Turn, path: string): Promise<boolean> {
  return (await findPath(turn, path)) !== null;
}

/** Ends the turn if there is no file with a vague name, because the user then meant something else. */
export async function requireFile(turn: Turn, file: string, example: string): Promise<void> {
  if (!(await isThere(turn, file))) throw missingFile(turn.workplace.nameOf(file), example);
}

function missingFile(name: string, example?: string): Unable {
  const hint = example ? ` I can only work with a whole file, named at the end, for example: ${example}` : '';
  return new Unable(`There is no file ${code(name)}.${hint}`);
}

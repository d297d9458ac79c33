import { foldedText } from '../../shared/foldedText';
import type { FolderList } from '../../shared/records/fileTools';
import { code } from './markdown';
import { type Turn, Unable } from './Turn';

const DEPTH = 10;

/**
 * Returns the paths of the files in the project whose names begin with `name`, as far as a single listing
 * reaches. Without a name, a large project has many more files than the listing.
 */
export async function projectFiles(turn: Turn, lookedFor: string, name?: string): Promise<readonly string[]> {
  const { entries } = await turn.use<FolderList>(
    'list_dir',
    { path: turn.workplace.folder, depth: DEPTH, name },
    { purpose: 'look through the project', detail: lookedFor, shownAs: 'file_search' },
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

/** Finds the file that the user means. Asks if several have the name. */
export async function findFile(turn: Turn, written: string): Promise<string> {
  const { workplace } = turn;
  const exact = workplace.resolve(written);
  // Such a path is already complete. It may also lead to a hidden file, which listings leave out.
  if (/^(?:[~.\\/]|[a-z]:)/i.test(written)) return exact;
  const found = await filesNamed(turn, written);
  const [first = exact] = found;
  if (found.length <= 1 || found.includes(exact)) return found.includes(exact) ? exact : first;
  const names = found.map((path) => workplace.nameOf(path));
  const chosen = found[names.indexOf(await turn.ask(`Which ${written} do you mean?`, names))];
  if (chosen === undefined) throw new Unable('That isn’t one of these files.');
  return chosen;
}

const CONNECTING = /\s(?:of|in|into|to|at|on|from|and|or|as|with|after|before|instead)\s/i;

/**
 * Whether a name may be more than that, such as "last line of notes.txt". A name in quotes is always only a
 * name.
 */
export function isVagueName(message: string, name: string): boolean {
  const start = message.lastIndexOf(name);
  return CONNECTING.test(name) && !/["“”„«»'‘’`]/.test(message.charAt(start - 1));
}

/** Ends the turn if there is no file with a vague name, because the user then meant something else. */
export async function requireFile(turn: Turn, file: string, example: string): Promise<void> {
  const name = turn.workplace.nameOf(file);
  const about = { purpose: `look for ${code(name)}`, detail: file, shownAs: 'file_search', otherwise: null };
  if (await turn.use<FolderList | null>('list_dir', { path: file }, about)) return;
  throw new Unable(
    `There is no file ${code(name)}. I can only work with a whole file, named at the end, for example: ${example}`,
  );
}

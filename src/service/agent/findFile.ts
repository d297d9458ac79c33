import { foldedText } from '../../shared/foldedText';
import type { FolderList } from '../../shared/records/fileTools';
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

/**
 * Finds the file that the user means by its name or the end of its path. Open files come first, even outside
 * the project. The extension may be missing.
 */
export async function findFile(turn: Turn, written: string): Promise<string> {
  const { workplace } = turn;
  const exact = workplace.resolve(written);
  // Such a path is already complete. It may also lead to a hidden file, which listings leave out.
  if (/^(?:[~.\\/]|[a-z]:)/i.test(written)) return exact;
  const wayOf = (path: string) => foldedText(path.replaceAll('\\', '/'));
  const end = `/${wayOf(written)}`;
  const isMeant = (path: string) => wayOf(path).endsWith(end);
  const open = workplace.openFiles.find(isMeant);
  if (open !== undefined) return open;
  const files = await projectFiles(turn, written, written.split(/[\\/]/).at(-1));
  const named = files.filter(isMeant);
  const found =
    named.length > 0
      ? named
      : files.filter((path) =>
          wayOf(path)
            .replace(/\.[^./]+$/, '')
            .endsWith(end),
        );
  const [first = exact] = found;
  if (found.length <= 1 || found.includes(exact)) return found.includes(exact) ? exact : first;
  const names = found.map((path) => workplace.nameOf(path));
  const chosen = found[names.indexOf(await turn.ask(`Which ${written} do you mean?`, names))];
  if (chosen === undefined) throw new Unable('That isn’t one of these files.');
  return chosen;
}

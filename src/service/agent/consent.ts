import { binaryKindOf } from '../../shared/binaryFiles';
import type { FolderList } from '../../shared/records/fileTools';
import { riskOf } from './commandRisk';
import { code } from './markdown';
import { type Turn, Unable } from './Turn';

/** Asks the user for consent to a command. */
export function approveCommand(turn: Turn, command: string): Promise<boolean> {
  return turn.approve(riskOf(command), command);
}

/** Asks the user for consent to write a file, and says whether it replaces an existing one. */
export async function approveWriting(turn: Turn, file: string, content: string): Promise<boolean> {
  const name = code(turn.workplace.nameOf(file));
  const isThere = async () => {
    // Shown to the user as a search, because no folder is listed.
    const shownAs = 'file_search';
    const about = { purpose: `look for ${name}`, detail: file, shownAs, otherwise: null };
    return (await turn.use<FolderList | null>('list_dir', { path: file }, about)) !== null;
  };
  const replaces = await isThere();
  const kind = binaryKindOf(file);
  if (replaces && kind !== null) {
    throw new Unable(`${name} already exists, and I never replace ${kind}. Choose another name.`);
  }
  const intent = replaces ? `Replace everything in ${file} with:` : `Write the new file ${file}:`;
  if (!(await turn.approve('write_file', `${intent}\n\n${content}`))) return false;
  // The file may have been created while the user was deciding. They haven't agreed to replace it.
  if (!replaces && (await isThere()))
    throw new Unable(`${name} was created in the meantime, so I didn’t replace it.`);
  return true;
}

import type { FolderList } from '../../../shared/records/fileTools';
import { bullets, code, count, fileLink } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import type { Ability } from './ability';

const THINGS = 'files|folders|files and folders|contents|everything';
const HERE =
  'here|there|folder|directory|project|the folder|the project|the project folder|the current folder|this folder|this project|my folder|my project';

const wholeFolder = new Phrases(
  `(list|ls|dir) [all] [the|my] [${THINGS}] [in|of] [${HERE}]`,
  `show [me] [all] [the|my] (${THINGS}) [in|of] [${HERE}]`,
  `show [me] (${HERE})`,
  `(what|which) (${THINGS}) (are|is) [there] [in] [${HERE}]`,
  `(what’s|what is) [there] [in] (${HERE})`,
);

/**
 * A folder is named by a single word or in quotes, unless the sentence says that it is one. Otherwise, "list all
 * walls thicker than 20 cm" would name a folder.
 */
const namedFolder = new Phrases(
  '(list|ls|dir) [the|my] {path}',
  '(list|ls|dir) [the|my] (folder|directory) [called|named] <path>',
  '(list|ls|dir) [the|my] <path> (folder|directory)',
  `(list|ls|dir) [all] [the|my] (${THINGS}) (in|of) [the|my] [folder|directory] [called|named] <path> [folder|directory]`,
  `show [me] [all] [the|my] (${THINGS}) (in|of) [the|my] [folder|directory] <path> [folder|directory]`,
  'show [me] [the|my] (folder|directory) <path>',
  `(what|which) (${THINGS}) (are|is) [there] in [the|my] [folder|directory] <path> [folder|directory]`,
  '(what’s|what is) in [the|my] [folder|directory] <path> [folder|directory]',
);

interface ListWish {
  /** Path as the user wrote it. Undefined for the folder in which the agent works. */
  readonly path?: string;
}

const MAX_NAMES = 60;

export const listFolder: Ability<ListWish> = {
  id: 'list-folder',
  icon: 'LayoutGrid',
  title: 'List the folder',
  example: 'list the folder',

  understand({ text, folders }) {
    if (wholeFolder.match(text)) return { path: folders[0] };
    const { path } = namedFolder.match(text) ?? {};
    return path === undefined || looksLikeFile(path) ? null : { path };
  },

  async carryOut({ path = '' }, turn) {
    const folder = turn.workplace.resolve(path);
    const name = code(turn.workplace.nameOf(folder));
    await turn.say(`I’ll list ${name}.`);
    const { entries, truncated, folders_unreadable } = await turn.use<FolderList>(
      'list_dir',
      { path: folder },
      { purpose: `list ${name}`, detail: folder },
    );
    if (folders_unreadable) return `I have no permission to read ${name}.`;
    if (entries.length === 0) return `${name} is empty.`;
    const pathsOf = (wanted: string) => entries.filter(({ kind }) => kind === wanted).map(({ path }) => path);
    const folders = pathsOf('folder').map((path) => code(`${turn.workplace.fileNameOf(path)}/`));
    const files = pathsOf('file').map((path) => fileLink(turn.workplace.fileNameOf(path), path));
    const counts = [
      ...(folders.length > 0 ? [count(folders.length, 'folder')] : []),
      ...(files.length > 0 ? [count(files.length, 'file')] : []),
    ];
    const lines = [...folders, ...files].slice(0, MAX_NAMES);
    const more = entries.length - lines.length;
    return [
      `${name} contains ${truncated ? 'at least ' : ''}${counts.join(' and ')}:`,
      bullets(lines),
      ...(more > 0 ? [`… and ${more} more.`] : []),
    ].join('\n\n');
  },
};

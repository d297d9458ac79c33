import { escapeRegExp } from '../../../shared/escapeRegExp';
import type { FoundLines } from '../../../shared/records/fileTools';
import { filesNamed, findFile, isQuoted, isThere } from '../findFile';
import { bullets, code, count, fileLink } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { requireText } from '../requireText';
import type { Turn } from '../Turn';
import type { Ability } from './ability';

const FIND = 'find|grep|look for|search for|search';
const THING =
  '[all|any|every|the|a] [text|word|words|phrase|mentions of|mention of|places with|occurrences of]';
const PROJECT = 'the project|this project|my project|all files|the files';
const HERE = 'here|the folder|this folder|my folder';

/** These phrases mean the whole project, even if files are attached. */
const everywhere = new Phrases(
  `(${FIND}) ${THING} "<text>" in (${PROJECT})`,
  `search [in|through] (${PROJECT}) for ${THING} <text>`,
  `(${FIND}) ${THING} <text> in (${PROJECT})`,
  `(${FIND}) [all|the|my] files (with|containing|mentioning) ${THING} <text>`,
);

const file = new Phrases(`(${FIND}) ${THING} <text> in [the|my] [file] <path>`);

const place = new Phrases(`search [in|through] [the|my] [folder|directory|file] {path} for ${THING} <text>`);

const aFile = new Phrases(`(${FIND}) [the|my|a] (file|files) [called|named] <name>`);

/** Matches a text such as "oak in plans", which may name a folder at its end. */
const PERHAPS_IN_FOLDER = /^(.+) in (?:(?:the|my) )?(\S+)$/is;

const IS_HERE = /^(?:here|(?:(?:the|this|my) )?folder)$/i;

const phrases = new Phrases(
  `(${FIND}) [a|some|the] (text|word)`,
  `(${FIND}) ${THING} "<text>" [in] [${HERE}]`,
  `(${FIND}) ${THING} "<text>" in [the|my] [folder|directory|file] <path> [folder|directory]`,
  `(${FIND}) ${THING} <text> in (${HERE})`,
  `(${FIND}) ${THING} <text> in [the|my] (folder|directory|file) <path>`,
  `(${FIND}) ${THING} <text>`,
  `where (is|are) ${THING} <text> (mentioned|used)`,
  `(which|what) files (contain|mention) ${THING} <text>`,
);

interface FindWish {
  readonly text?: string;
  /** File or folder as the user wrote it. */
  readonly path?: string;
  /** Paths of the attached files or folders, in which the user wants to search. */
  readonly attached?: readonly string[];
  /** Name of a file that the user wants to find. If there is none, the text is searched for, if it is given. */
  readonly name?: string;
  /** Another meaning, which holds if there is a folder with this path. */
  readonly inFolder?: { readonly text: string; readonly path: string };
}

const MAX_FOUND = 100;
const MAX_LINES = 30;
const MAX_LINE = 160;
const UNFINISHED =
  'There are too many files to search them all in 30 seconds, so this isn’t complete. Name a folder to search less at once.';

export const findText: Ability<FindWish> = {
  id: 'find-text',
  icon: 'TextSearch',
  title: 'Find a text',
  example: 'find “fire door”',

  understand({ text, files, folders }) {
    const anywhere = everywhere.match(text);
    if (anywhere) return { text: anywhere.text };
    const named = aFile.match(text);
    if (named) return { name: named.name };
    const attached = files.length > 0 ? files : folders;
    const { text: sought = '', path = '' } = (!/^search for\b/i.test(text) && place.match(text)) || {};
    if (IS_HERE.test(path)) return { text: sought, ...(attached.length > 0 && { attached }) };
    if (looksLikeFile(path) || (path !== '' && /\b(?:folder|directory)\b/i.test(text)))
      return { text: sought, path };
    const inFile = file.match(text);
    if (inFile && looksLikeFile(inFile.path ?? '')) return { text: inFile.text, path: inFile.path };
    const wish = phrases.match(text);
    if (!wish?.text || wish.path !== undefined) return wish;
    if (attached.length > 0) return { ...wish, attached };
    const { text: wanted } = wish;
    if (looksLikeFile(wanted) && !/\btext\b/i.test(text)) return { text: wanted, name: wanted };
    if (path !== '') return { ...wish, inFolder: { text: sought, path } };
    const [, inner, folder] = (!isQuoted(text, wanted) && PERHAPS_IN_FOLDER.exec(wanted)) || [];
    return { ...wish, ...(inner && folder && { inFolder: { text: inner, path: folder } }) };
  },

  async carryOut(wish, turn) {
    const { workplace } = turn;
    if (wish.name !== undefined) {
      const found = await filesNamed(turn, wish.name);
      const links = found.map((path) => fileLink(workplace.nameOf(path), path));
      if (links.length > 0) {
        return `I’ve found ${count(links.length, 'file')} called ${code(wish.name)}:\n\n${bullets(links)}`;
      }
      if (wish.text === undefined) return `There is no file called ${code(wish.name)} in this project.`;
    }
    const { inFolder, attached } = wish;
    const isFolder = inFolder && (await isThere(turn, workplace.resolve(inFolder.path)));
    const { text: given, path = '' } = isFolder ? inFolder : wish;
    const text = given || (await turn.ask('Which text should I look for?'));
    const places = attached ?? [looksLikeFile(path) ? await findFile(turn, path) : workplace.resolve(path)];
    const answers: string[] = [];
    for (const each of places) answers.push(await searchIn(turn, each, text));
    return answers.join('\n\n');
  },
};

/** Searches a file or folder, and describes the result in Markdown. */
async function searchIn(turn: Turn, place: string, text: string): Promise<string> {
  const name = code(turn.workplace.nameOf(place));
  requireText(turn, place, 'search');
  await turn.say(`I’ll look for ${code(text)} in ${name}.`);
  const { matches, ...found } = await turn.use<FoundLines>(
    'search_files',
    // People type either apostrophe, whichever the file has.
    { root: place, pattern: escapeRegExp(text).replace(/['’]/g, "['’]"), max_results: MAX_FOUND },
    { purpose: `search ${name}`, detail: text },
  );
  const gaps = gapsOf(found, (file) => code(turn.workplace.nameOf(file)));
  const isUnfinished = found.note !== undefined;
  if (matches.length === 0) {
    const head = isUnfinished
      ? `I haven’t found ${code(text)} in ${name} yet.`
      : `No text file in ${name} contains ${code(text)}.`;
    return [head, ...(isUnfinished ? [UNFINISHED] : []), ...gaps].join('\n\n');
  }
  const files = new Set(matches.map(({ path }) => path));
  const shown = matches.slice(0, MAX_LINES);
  return [
    `${code(text)} is in ${found.truncated ? 'at least ' : ''}${count(matches.length, 'line')} of ${count(files.size, 'file')}:`,
    ...[...files].flatMap((file) => {
      const lines = shown.filter(({ path }) => path === file);
      if (lines.length === 0) return [];
      const rows = lines.map((match) => `${match.line}: ${code(match.text.slice(0, MAX_LINE))}`);
      return [`${fileLink(turn.workplace.nameOf(file), file)}\n${bullets(rows)}`];
    }),
    ...(matches.length > shown.length ? ['Only the first lines are shown.'] : []),
    ...(isUnfinished ? [UNFINISHED] : []),
    ...gaps,
  ].join('\n\n');
}

/** Returns a paragraph for each reason why files weren't searched completely. */
function gapsOf(
  { folders_unreadable = [], files_too_large = [], files_being_written = [] }: Omit<FoundLines, 'matches'>,
  nameOf: (file: string) => string,
): readonly string[] {
  const named = (reason: string, files: readonly string[]) =>
    files.length > 0 ? [`${reason}:\n${bullets(files.map(nameOf))}`] : [];
  return [
    ...named('I have no permission to read these folders', folders_unreadable),
    ...named('I haven’t searched these files, because they are larger than 5 MB', files_too_large),
    ...named('Another program has just changed these files, so they may be incomplete', files_being_written),
  ];
}

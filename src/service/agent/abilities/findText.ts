import { escapeRegExp } from '../../../shared/escapeRegExp';
import type { FoundLines } from '../../../shared/records/fileTools';
import { findFile } from '../findFile';
import { bullets, code, count, fileLink } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { requireText } from '../requireText';
import type { Ability } from './ability';

const FIND = 'find|grep|look for|search|search for';
const THING =
  '[all|any|every|the|a] [text|word|words|phrase|mentions of|mention of|places with|occurrences of]';
const HERE = 'here|the folder|this folder|my folder|the project|this project|my project|all files|the files';

const phrases = new Phrases(
  `(${FIND}) [a|some|the] (text|word)`,
  `(${FIND}) ${THING} "<text>" [in] [${HERE}]`,
  `(${FIND}) ${THING} "<text>" in [the|my] [folder|directory|file] <path> [folder|directory]`,
  `search [in] (${HERE}) for ${THING} <text>`,
  `(${FIND}) ${THING} <text> in (${HERE})`,
  `(${FIND}) ${THING} <text> in [the|my] (folder|directory|file) <path>`,
  `(${FIND}) ${THING} <text>`,
  `where (is|are) ${THING} <text> (mentioned|used)`,
  `(which|what) files (contain|mention) ${THING} <text>`,
);

interface FindWish {
  readonly text?: string;
  readonly path?: string;
}

const MAX_FOUND = 100;
const MAX_LINES = 30;
const MAX_LINE = 160;
const UNFINISHED =
  'There are too many files to search them all in 30 seconds, so this isn’t complete. Name a folder to search less at once.';

export const findText: Ability<FindWish> = {
  id: 'find-text',
  icon: 'ScanSearch',
  title: 'Find a text',
  example: 'find “fire door”',

  understand({ text, folders }) {
    const wish = phrases.match(text);
    return wish && { text: wish.text, path: wish.path ?? folders[0] };
  },

  async carryOut(wish, turn) {
    const text = wish.text ?? (await turn.ask('Which text should I look for?'));
    const { path = '' } = wish;
    const folder = looksLikeFile(path) ? await findFile(turn, path) : turn.workplace.resolve(path);
    const name = code(turn.workplace.nameOf(folder));
    requireText(turn, folder, 'search');
    await turn.say(`I’ll look for ${code(text)} in ${name}.`);
    const { matches, ...found } = await turn.use<FoundLines>(
      'search_files',
      { root: folder, pattern: escapeRegExp(text), max_results: MAX_FOUND },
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
  },
};

/** Returns a paragraph for each reason why files weren't searched completely. */
function gapsOf(
  { files_too_large = [], files_being_written = [] }: Omit<FoundLines, 'matches'>,
  nameOf: (file: string) => string,
): readonly string[] {
  const named = (reason: string, files: readonly string[]) =>
    files.length > 0 ? [`${reason}:\n${bullets(files.map(nameOf))}`] : [];
  return [
    ...named('I haven’t searched these files, because they are larger than 5 MB', files_too_large),
    ...named('Another program has just changed these files, so they may be incomplete', files_being_written),
  ];
}

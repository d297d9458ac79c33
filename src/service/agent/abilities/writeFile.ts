import { binaryKindOf } from '../../../shared/binaryFiles';
import { approveWriting, formerFileAt } from '../consent';
import { newFileDiff } from '../diff';
import { isVagueName, requireFile } from '../findFile';
import { code, formerFiles, outputFiles } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { Unable } from '../Turn';
import type { Ability } from './ability';

const WRITE = 'write|save|put|create|make';

const NAME = '[a|an|the] [new] [empty] [text] [file] [called|named] <path>';

const someFile = new Phrases(`(${WRITE}) [a|an|the] [new] [empty] [text] file`, `(${WRITE}) ${NAME}`);

/**
 * Only a text in quotes, behind a colon or behind "with the text" is written to a file. Other words may describe
 * what the user wants, as in "save the changes to notes.txt".
 */
const quoted = [
  new Phrases(`(${WRITE}) [the] [text|word|words] "<text>" (to|into|in|as) ${NAME}`),
  new Phrases(
    `(${WRITE}) ${NAME} (with|containing|that says|saying) [the] [text|word|words|contents] "<text>"`,
  ),
];
const marked = [
  new Phrases(`(${WRITE}) ${NAME} (with|containing) [the] (text|words|contents) <text...>`),
  new Phrases(`(${WRITE}) [this|the following] (to|into|in|as) ${NAME} : <text...>`),
  new Phrases(`(${WRITE}) ${NAME} : <text...>`),
];

/** Matches the rest of a sentence that describes a text instead of giving it, as in "with the text of notes.txt". */
const DESCRIPTION = /^(?:of|from|in|above|below|that|which)\b/i;

const EXAMPLE = 'write “Call Bob” to notes.txt';

interface WriteWish {
  readonly path?: string;
  readonly text?: string;
  /** Whether only an existing file can be meant, because a new one would hardly have this name. */
  readonly mustExist?: true;
}

export const writeFile: Ability<WriteWish> = {
  id: 'write-file',
  icon: 'PencilRuler',
  changes: true,
  title: 'Write a file',
  example: 'write “Hello” to notes.txt',

  understand({ text, fullText }) {
    const found =
      wishIn(quoted, text) ??
      wishIn(marked, fullText, ({ text = '' }) => !DESCRIPTION.test(text)) ??
      someFile.match(text);
    if (!found) return null;
    const { path, text: written } = found;
    if (path === undefined) return { path, text: written };
    const isVague = isVagueName(text, path);
    if (!looksLikeFile(path) || (isVague && written === undefined)) return null;
    return { path, text: written, ...(isVague && { mustExist: true }) };
  },

  explain({ text }) {
    if (!new RegExp(`^(?:${WRITE})\\s.*\\.\\p{L}\\w*\\b`, 'isu').test(text)) return null;
    return `I don’t know which words to write. Put them in quotes, and name the file at the end, for example: ${EXAMPLE}`;
  },

  async carryOut(wish, turn) {
    const { workplace } = turn;
    const file = workplace.resolve(wish.path ?? (await turn.ask('What should the file be called?')));
    const kind = binaryKindOf(file);
    if (kind !== null) throw new Unable(`I can’t write ${kind}, only plain text.`);
    if (wish.mustExist) await requireFile(turn, file, EXAMPLE);
    const name = code(workplace.nameOf(file));
    const text = wish.text ?? (await turn.ask(`What should I write to ${workplace.nameOf(file)}?`));
    const former = await formerFileAt(turn, file);
    if (!(await approveWriting(turn, file, text, former))) return `All right, I haven’t written ${name}.`;
    const operation = {
      type: 'create_file',
      path: file,
      diff: newFileDiff(text),
      version: former.version,
    } as const;
    const written = await turn.patch(operation, `write ${name}`);
    return [`I’ve written ${name}.`, ...formerFiles([written.former]), outputFiles([file])].join('\n\n');
  },
};

/** Returns what the first phrase that names a file says. */
function wishIn(
  phrases: readonly Phrases[],
  message: string,
  isMeant: (wish: WriteWish) => boolean = () => true,
): WriteWish | undefined {
  return (
    phrases
      .map((phrase): WriteWish | null => phrase.match(message))
      .find((wish) => wish !== null && looksLikeFile(wish.path ?? '') && isMeant(wish)) ?? undefined
  );
}

import { code, outputFiles } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { Unable } from '../Turn';
import type { Ability } from './ability';

const WRITE = 'write|save|put|create|make';

const someFile = new Phrases(
  `(${WRITE}) [a|an|the] [new] [empty] [text] file`,
  `(${WRITE}) [a|the] [new] [text] file [called|named] <path>`,
);

const withText = new Phrases(
  `(${WRITE}) [this|the following] (to|into|in|as) [the|a] [new] [file] [called|named] <path> : <text...>`,
  `(${WRITE}) [the] [text|words] "<text>" (to|into|in|as) [the|a] [new] [file] [called|named] <path>`,
  `(${WRITE}) [a|the] [new] [text] [file] [called|named] <path> (with|containing|that says|saying) [the] [text|words|contents] <text...>`,
  `(${WRITE}) <text...> (to|into|as) [the|a] [new] [file] [called|named] <path>`,
);

interface WriteWish {
  readonly path?: string;
  readonly text?: string;
}

/** Windows takes no longer variable, and the text travels in one. */
const LONGEST_TEXT = 30_000;

export const writeFile: Ability<WriteWish> = {
  id: 'write-file',
  icon: 'PencilRuler',
  changes: true,
  title: 'Write a file',
  example: 'write “Hello” to notes.txt',

  understand({ text }) {
    const wish = withText.match(text) ?? someFile.match(text);
    if (!wish || (wish.path !== undefined && !looksLikeFile(wish.path))) return null;
    return { path: wish.path, text: wish.text };
  },

  async carryOut(wish, turn) {
    const { place } = turn;
    const file = place.resolve(wish.path ?? (await turn.ask('What shall the file be called?')));
    const name = code(place.nameOf(file));
    const text = wish.text ?? (await turn.ask(`What shall I write into ${place.nameOf(file)}?`));
    if (text.length > LONGEST_TEXT) {
      throw new Unable(`The text is too long for me: I can write ${LONGEST_TEXT} characters at a time.`);
    }
    const present = await turn.shell(place.shell.exists, {
      purpose: `look for ${name}`,
      env: { DOLVA_FILE: file },
      accepts: (exit) => exit === 0 || exit === 1,
    });
    const replaces = present.code === 0;
    const consent = replaces
      ? await turn.approve('destructive_shell', `Replace everything in ${file} with:\n\n${text}`)
      : await turn.approve('write_file', `Write the new file ${file}:\n\n${text}`);
    if (!consent) return `All right, I haven’t written ${name}.`;
    await turn.shell(replaces ? place.shell.overwriteFile : place.shell.createFile, {
      purpose: `write ${name}`,
      env: { DOLVA_FOLDER: place.folderOf(file), DOLVA_FILE: file, DOLVA_TEXT: text },
    });
    return `I’ve written ${name}.\n\n${outputFiles([file])}`;
  },
};

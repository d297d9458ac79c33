import { code, codeBlock } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { Unable } from '../Turn';
import type { Ability } from './ability';

const someFile = new Phrases('(read|open|show) [me] [a|the|this] [text] [file|it|this]');

const namedFile = new Phrases(
  '(read|cat) [me] [the contents of] [the|my] [text] [file] [called|named] <path>',
  '(open|show|display|view) [me] [the contents of] [the|my] [text] [file] [called|named] <path>',
  'what does [the] [file] <path> say',
  '(what’s|what is) in [the] [file] <path>',
);

/** The exit code that tells of more text than was read. */
const MORE = 3;

interface ReadWish {
  readonly path?: string;
}

export const readFile: Ability<ReadWish> = {
  id: 'read-file',
  icon: 'FileCheck',
  title: 'Read a file',
  example: 'read notes.md',

  understand({ text, files }) {
    if (someFile.match(text)) return { path: files[0] };
    const { path } = namedFile.match(text) ?? {};
    const named = path !== undefined && (looksLikeFile(path) || /^(?:read|cat)\b/i.test(text));
    return named ? { path } : null;
  },

  async carryOut(wish, turn) {
    const file = turn.place.resolve(wish.path ?? (await turn.ask('Which file shall I read?')));
    const name = code(turn.place.nameOf(file));
    await turn.say(`I’ll read ${name}.`);
    const { stdout, code: exit } = await turn.shell(turn.place.shell.readFile, {
      purpose: `read ${name}`,
      env: { DOLVA_FILE: file },
      accepts: (each) => each === 0 || each === MORE,
    });
    if (stdout === '') return `${name} is empty.`;
    // Bytes that are no text arrive as the replacement character.
    if (/\0|\uFFFD{2}/.test(stdout)) throw new Unable(`${name} is no text file. Open it in a tab to see it.`);
    if (exit !== MORE) return `${name} reads:\n\n${codeBlock(stdout)}`;
    const wholeLines = stdout.slice(0, stdout.lastIndexOf('\n') + 1 || undefined);
    return `This is the beginning of ${name}:\n\n${codeBlock(wholeLines)}`;
  },
};

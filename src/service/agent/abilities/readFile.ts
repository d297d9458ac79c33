import type { ShownImage, TextWindow } from '../../../shared/records/fileTools';
import { findFile, isVagueName } from '../findFile';
import { code, codeBlock, fileLink, picture } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { requireText } from '../requireText';
import type { Ability } from './ability';

const someFile = new Phrases('(read|open|show) [me] [a|the|this] [text] [file|it|this]');

const namedFile = new Phrases(
  '(read|cat) [me] [the contents of] [the|my] [text] [file] [called|named] <path>',
  '(open|show|display|view) [me] [the contents of] [the|my] [text] [file] [called|named] <path>',
  'what does [the] [file] <path> say',
  '(what’s|what is) in [the] [file] <path>',
);

const READ_LENGTH = 8000;

const PICTURE = /\.(?:png|jpe?g|gif|webp|bmp|tiff?)$/i;

interface ReadWish {
  readonly path?: string;
  /** Whether the path may be more than a name. See `isVagueName`. */
  readonly isVague?: true;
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
    return named ? { path, ...(isVagueName(text, path) && { isVague: true }) } : null;
  },

  async carryOut(wish, turn) {
    const [inFront] = turn.workplace.openFiles;
    const file = wish.path
      ? await findFile(turn, wish.path, wish.isVague && 'read notes.txt')
      : (inFront ?? (await findFile(turn, await turn.ask('Which file should I read?'))));
    const shortPath = turn.workplace.nameOf(file);
    const name = code(shortPath);
    const link = fileLink(shortPath, file);
    if (!PICTURE.test(file)) requireText(turn, file, 'read');
    await turn.say(`I’ll read ${name}.`);
    const about = { purpose: `read ${name}`, detail: file };
    if (PICTURE.test(file)) {
      const { original } = await turn.use<ShownImage>('view_image', { path: file }, about);
      return `${link} is a picture of ${original.width} × ${original.height} pixels:\n\n${picture(file)}`;
    }
    const { content, truncated } = await turn.use<TextWindow>('read_file', { path: file }, about);
    if (content === '') return `${link} is empty.`;
    if (!truncated && content.length <= READ_LENGTH) return `${link} contains:\n\n${codeBlock(content)}`;
    const beginning = content.slice(0, READ_LENGTH);
    const wholeLines = beginning.slice(0, beginning.lastIndexOf('\n') + 1 || undefined);
    return `This is the beginning of ${link}:\n\n${codeBlock(wholeLines)}`;
  },
};

import { binaryKindOf } from '../../../shared/binaryFiles';
import { approveWriting, formerFileAt } from '../consent';
import { newFileDiff } from '../diff';
import { code, formerFiles, outputFiles } from '../markdown';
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
    const { workplace } = turn;
    const file = workplace.resolve(wish.path ?? (await turn.ask('What should the file be called?')));
    const kind = binaryKindOf(file);
    if (kind !== null) throw new Unable(`I can’t write ${kind}, only plain text.`);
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

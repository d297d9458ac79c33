import { changeFile } from '../consent';
import { addedLines } from '../diff';
import { findFile } from '../findFile';
import { code, count, formerFiles, outputFiles } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { requireText } from '../requireText';
import { Unable } from '../Turn';
import type { Ability } from './ability';

const THING = '[the] [text|word|words]';
const FILE = '[the|my] [file] [called|named] <path>';

const phrases = new Phrases(
  `(replace|change) ${THING} "<old>" (with|by|to|into) ${THING} "<text>" in ${FILE}`,
  `(replace|change) ${THING} <old> (with|by|to|into) ${THING} <text> in ${FILE}`,
  '(replace|change) [a|some] text [in a file]',
);

interface ChangeWish {
  readonly old?: string;
  readonly text?: string;
  readonly path?: string;
}

const MAX_SHOWN = 20;

export const changeText: Ability<ChangeWish> = {
  id: 'replace-text',
  icon: 'GitCompareArrows',
  changes: true,
  title: 'Replace a text',
  example: 'replace “oak” with “beech” in notes.txt',

  understand({ text }) {
    const wish = phrases.match(text);
    return wish && (wish.path === undefined || looksLikeFile(wish.path)) ? wish : null;
  },

  async carryOut(wish, turn) {
    const file = await findFile(
      turn,
      wish.path ?? (await turn.ask('In which file should I replace a text?')),
    );
    requireText(turn, file, 'change');
    const name = code(turn.workplace.nameOf(file));
    const old = wish.old ?? (await turn.ask('Which text should I replace?'));
    const text = wish.text ?? (await turn.ask(`What should replace “${old}”?`));
    let lines = '';
    const written = await changeFile(turn, file, (content) => {
      const changes = content
        .split('\n')
        .filter((line) => line.includes(old))
        .map((line) => `-${line}\n${addedLines(line.replaceAll(old, () => text))}`);
      if (changes.length === 0) throw new Unable(`${name} doesn’t contain ${code(old)}.`);
      lines = count(changes.length, 'line');
      const shown = changes.slice(0, MAX_SHOWN).join('\n');
      const more = changes.length > MAX_SHOWN ? '\n…' : '';
      return {
        diff: changes.map((change) => `@@\n${change}`).join('\n'),
        shown: `Change ${lines} of ${file}:\n\n${shown}${more}`,
      };
    });
    if (!written) return `All right, I haven’t changed ${name}.`;
    return [`I’ve changed ${lines} of ${name}.`, ...formerFiles([written.former]), outputFiles([file])].join(
      '\n\n',
    );
  },
};

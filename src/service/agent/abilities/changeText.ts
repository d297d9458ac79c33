import type { TextWindow } from '../../../shared/records/fileTools';
import { addedLines } from '../diff';
import { findFile } from '../findFile';
import { code, count, outputFiles } from '../markdown';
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
    const { content, truncated } = await turn.use<TextWindow>(
      'read_file',
      { path: file, limit: 20_000 },
      { purpose: `read ${name}`, detail: file },
    );
    if (truncated) throw new Unable(`${name} is too long for me to change.`);
    const changes = content
      .split('\n')
      .filter((line) => line.includes(old))
      .map((line) => `-${line}\n${addedLines(line.replaceAll(old, () => text))}`);
    if (changes.length === 0) return `${name} doesn’t contain ${code(old)}.`;

    const lines = count(changes.length, 'line');
    const shown = changes.slice(0, MAX_SHOWN).join('\n');
    const more = changes.length > MAX_SHOWN ? '\n…' : '';
    if (!(await turn.approve('write_file', `Change ${lines} of ${file}:\n\n${shown}${more}`))) {
      return `All right, I haven’t changed ${name}.`;
    }
    const diff = changes.map((change) => `@@\n${change}`).join('\n');
    await turn.patch({ type: 'update_file', path: file, diff }, `change ${name}`);
    return `I’ve changed ${lines} of ${name}.\n\n${outputFiles([file])}`;
  },
};

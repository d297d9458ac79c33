import { expect, test } from 'vitest';
import { splitTextLines } from '../../../main/agent/tools/files/splitTextLines';
import { encodingFor } from '../../../main/agent/tools/patch/newText';
import { patchFileText } from '../../../main/agent/tools/patch/patchFileText';
import { decodeText, encodeText, type TextEncoding } from '../../../shared/fileText';
import { editOf } from './editOf';

/** Changes a file in the same way as `edit_file`. */
function edit(file: Uint8Array, old: string, next: string, language = 'de'): Uint8Array {
  const former = decodeText(file, { language });
  const diff = editOf(splitTextLines(former.text).join('\n'), old, next);
  const { content } = patchFileText(former.text, `@@\n${diff}`);
  return encodeText({ text: content, encoding: encodingFor('a.txt', former, content) });
}

/** Returns repeatable random whole numbers below a limit. */
function randomNumbers(seed: number) {
  let state = seed;
  return (limit: number) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
}

const ENCODINGS: readonly (readonly [encoding: TextEncoding, language: string])[] = [
  ['utf-8', 'de'],
  ['utf-8 with mark', 'de'],
  ['utf-16le', 'de'],
  ['utf-16be', 'de'],
  ['windows-1252', 'de'],
  ['windows-1250', 'pl'],
  ['shift_jis', 'ja'],
];
const PIECES = [
  '',
  ' ',
  'Tür',
  '12 m²',
  '@@',
  '*** End',
  '-',
  '+ oak',
  '"Küche"',
  '\t',
  'a',
  'b',
  '½',
  'Łąka',
  '台所',
];

test('random changes give the same files as a plain replacement', () => {
  const random = randomNumbers(7);
  const pick = <Item>(items: readonly Item[]) => items[random(items.length)] as Item;
  const line = () => Array.from({ length: random(4) }, () => pick(PIECES)).join('');
  let changed = 0;
  for (let round = 0; round < 3000; round += 1) {
    const [encoding, language] = pick(ENCODINGS);
    const lineBreak = pick(['\n', '\r\n', '\r']);
    const lines = [pick(['Rüm', 'Łąka', '台所']), line(), ...Array.from({ length: random(8) }, line)];
    const text = lines.join('\n') + pick(['', '\n']);
    const start = random(text.length);
    const old = text.slice(start, start + 1 + random(text.length - start));
    // Like `read_file`, this doesn't say whether the last line has a line break.
    const ended = text.replace(/\n?$/, '\n');
    if (ended.indexOf(old) !== ended.lastIndexOf(old)) continue;
    // A diff can't remove or add the line break at the end of a file.
    const next =
      [line(), line()].slice(random(3)).join('\n').replace(/\n$/, '') + (old.endsWith('\n') ? '\n' : '');
    const after = text.replace(old, () => next);
    if (after.endsWith('\n') !== text.endsWith('\n') || after === text) continue;
    const files = [text, after].map((content) => {
      try {
        return Buffer.from(encodeText({ text: content.replaceAll('\n', lineBreak), encoding }));
      } catch {
        return null;
      }
    });
    const [before, expected] = files;
    // The encoding may lack a character.
    if (!before || !expected) continue;
    const result = Buffer.from(edit(before, old, next, language));
    expect({ round, old, next, result }).toEqual({ round, old, next, result: expected });
    changed += 1;
  }
  expect(changed).toBeGreaterThan(500);
});

test.each([
  ['a line added at the end', 'oak\npine', 'pine\n', 'pine\nbeech\n', 'oak\npine\nbeech'],
  ['a deleted last line', 'oak\npine\n', 'pine\n', '', 'oak\n'],
  [
    'a non-breaking space',
    'Room: 10\u00a0m, oak\n',
    'Room: 10 m, oak',
    'Room: 10 m, pine',
    'Room: 10\u00a0m, pine\n',
  ],
  ['curly quotes', 'Anna’s “Villa”\n', 'Anna\'s "Villa"', 'Anna\'s "Villa 2"', 'Anna’s “Villa 2”\n'],
  ['a sign of two units', '😀\u00a0a\n', '😀 a', '😁 a', '😁\u00a0a\n'],
  ['separate accents', 'Ku\u0308che, Tu\u0308r\n', 'Küche', 'Bad', 'Bad, Tu\u0308r\n'],
  ['a passage that exists exactly as well', '10\u00a0m\n10 m\n', '10 m', '12 m', '10\u00a0m\n12 m\n'],
])('changes %s', (_what, before, old, next, after) => {
  expect(Buffer.from(edit(Buffer.from(before), old, next)).toString()).toBe(after);
});

test.each([
  ['oak\n', 'pine', 'isn’t in the file'],
  ['oak\noak\n', 'oak', 'several times'],
  ['“a”\n„a“\n', '"a"', 'several times'],
  ['oak\n', '', 'isn’t in the file'],
])('changes nothing in %j if the passage is %j', (text, old, reason) => {
  expect(() => edit(Buffer.from(text), old, 'new')).toThrow(reason);
});

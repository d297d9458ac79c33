import { expect, test } from 'vitest';
import { uniqueFileName } from './names';
import { typedName } from './typedName';

const taken = new Set(['report.txt', 'plan.pdf', 'plan 2.pdf']);

test.each([
  ['Report', 'docx', 'Report.docx', null],
  ['Report.txt', 'docx', 'Report.txt', '"Report.txt" already exists in this folder.'],
  [' Level 1.2 ', 'txt', 'Level 1.2.txt', null],
  ['house.3dm', '', 'house.3dm', null],
  ['notes.', 'txt', 'notes.', 'A name cannot end with a dot or a space.'],
  ['', 'txt', '', 'Enter a name.'],
])('%j as the name of a new .%s file', (text, extension, name, problem) => {
  expect(typedName(text, taken, extension)).toEqual({ name, problem });
});

test('the first free name is suggested', () => {
  expect(uniqueFileName('Plan', 'pdf', taken)).toBe('Plan 3.pdf');
  expect(uniqueFileName('New folder', '', taken)).toBe('New folder');
});

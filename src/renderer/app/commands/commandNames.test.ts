import { expect, test } from 'vitest';
import { slugify, validateCommandName } from './commandNames';

test.each([
  ['Plan Élévation 2', 'plan-elevation-2'],
  ['§ !', ''],
  [`${'a'.repeat(39)} b`, 'a'.repeat(39)],
])('%s becomes a command name', (title, name) => expect(slugify(title)).toBe(name));

test.each([
  ['', 'Give the command a name.'],
  ['Doors', 'Use lower-case letters, digits and hyphens, starting with a letter or digit.'],
  ['render', 'Dolva already has a /render command.'],
  ['doors', 'You already have a /doors command.'],
  ['own', null],
])('the name "%s" is checked', (name, problem) => {
  const item = { id: 'render', title: '', description: '', icon: '' };
  const command = { ...item, text: '', files: [], created_at: '', updated_at: '' };
  const catalog = { categories: [{ id: 'c', title: '', items: [item] }] };
  const mine = [
    { ...command, id: 'doors' },
    { ...command, id: 'own' },
  ];
  expect(validateCommandName(name, catalog, mine, 'own')).toBe(problem);
});

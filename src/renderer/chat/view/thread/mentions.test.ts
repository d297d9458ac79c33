import { expect, test } from 'vitest';
import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { mentionedFiles, splitMentions, withFileNames } from './mentions';
import { messagePreview } from './messagePreview';

const file = (local_path: string, kind: MessageAttachment['kind'] = 'file'): MessageAttachment => ({
  name: local_path,
  local_path,
  kind,
  file_id: null,
  mime: null,
  size: null,
  entries: null,
});

test('files are found by their paths, with or without quotes', () => {
  const plan = file('/p/plan a.pdf');
  const list = file('/p/list');
  expect(splitMentions('Put /p/list into "/p/plan a.pdf".', [plan, list], () => null)).toEqual([
    { kind: 'text', text: 'Put ' },
    { kind: 'file', file: list },
    { kind: 'text', text: ' into ' },
    { kind: 'file', file: plan },
    { kind: 'text', text: '.' },
  ]);
  const named = { ...plan, name: 'plan a.pdf' };
  expect(withFileNames('Read "/p/plan a.pdf" twice', [named])).toBe('Read plan a.pdf twice');
});

test('an excerpt from a mentioned file is still shown above the text', () => {
  const plan = file('/p/plan.pdf');
  expect(mentionedFiles('See /p/plan.pdf', [file('/p/plan.pdf', 'excerpt'), plan])).toEqual([plan]);
});

test('only a whole word can mention a command', () => {
  const command = { id: 'check-doors', title: 'Check doors', description: '', icon: '' };
  const split = (text: string) =>
    splitMentions(text, [], (id) => (id === command.id ? command : null)).map((piece) => piece.kind);
  expect(split('/check-doors now')).toEqual(['command', 'text']);
  expect([split('/check-doors.'), split('a/check-doors'), split('/other x')]).toEqual([
    ['text'],
    ['text'],
    ['text'],
  ]);
});

test('a message of more than 500 characters is shortened', () => {
  expect(messagePreview('🏠'.repeat(500))).toBeNull();
  expect(messagePreview(`${'🏠'.repeat(499)}  x`)).toBe(`${'🏠'.repeat(499)}…`);
  const file = { local_path: '/Harbour House/plan.pdf' };
  const long = `${'a'.repeat(490)} "${file.local_path}"`;
  expect([messagePreview(long, [file]), messagePreview(`${long} and more`, [file])]).toEqual([
    null,
    `${long}…`,
  ]);
});

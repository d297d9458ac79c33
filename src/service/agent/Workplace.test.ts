import { expect, test } from 'vitest';
import type { RunStartFrame } from '../../shared/protocol/frames';
import { Workplace } from './Workplace';

test.each([
  ['\\\\evil.example\\s\\a.txt', true],
  ['//evil.example/s/a.txt', true],
  ['//Server/Plans/other/a.txt', false],
  ['\\\\files\\letters\\b.txt', false],
  ['C:\\Windows\\a.txt', false],
  ['a.txt', false],
])('whether %s lies on a computer that has nothing to do with the chat: %s', (path, expected) => {
  // The class reads no other fields.
  const request = {
    workspace: { root: 'C:\\Users\\ada\\Dolva\\chats\\c', outputs: '', project: '\\\\server\\plans\\house' },
    attachments: [{ local_path: '\\\\files\\letters\\a.txt' }],
  } as unknown as RunStartFrame;
  const workplace = new Workplace(request);
  expect(workplace.isForeign(workplace.resolve(path))).toBe(expected);
});

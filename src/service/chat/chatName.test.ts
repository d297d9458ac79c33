import { expect, test } from 'vitest';
import type { ChatMessage, MessageAttachment } from '../../shared/protocol/frames';
import { chatNameFor } from './chatName';

const file = (local_path: string, name: string) => ({ local_path, name }) as MessageAttachment;
const message = (content: string, ...attachments: MessageAttachment[]) =>
  ({ content, attachments }) as unknown as ChatMessage;

test.each([
  [message('  list\n the folder '), 'List the folder'],
  [
    message('"/work/Site plan.pdf" check the levels', file('/work/Site plan.pdf', 'Site plan.pdf')),
    'Site plan.pdf check the levels',
  ],
  [message('/find-text oak/pine'), 'Find text oak/pine'],
  [message('', file('/work/a.pdf', 'a.pdf')), 'A.pdf'],
  [message(''), 'Chat'],
  [
    message(`compare ${'every door with the schedule '.repeat(3)}`),
    'Compare every door with the schedule every door…',
  ],
])('a chat is named %#', (first, name) => {
  expect(chatNameFor(first)).toBe(name);
});

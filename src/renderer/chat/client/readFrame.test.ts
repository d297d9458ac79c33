import { expect, test } from 'vitest';
import { readFrame, readMessage } from './readFrame';

test.each<[string, object, object | null]>([
  [
    'a sound frame stays as it is',
    { type: 'message.delta', run_id: 'r', seq: 4, delta: 'a' },
    { delta: 'a' },
  ],
  ['a missing text reads as an empty one', { type: 'tool.call', call_id: 'c', kind: 'x' }, { label: '' }],
  ['a text of another type is none', { type: 'message.segment', text: { a: 1 } }, { text: '' }],
  [
    'lists lose what is no record, and records their wrong fields',
    { type: 'user.question', call_id: 'c', questions: ['x', { question: 'Which?', options: 'oak' }] },
    { questions: [{ question: 'Which?', options: null }] },
  ],
  [
    'a failure always has its words',
    { type: 'run.failed', error: 'Oops' },
    { error: { code: '', message: '' } },
  ],
  ['other types pass', { type: 'new.thing', data: [1] }, { data: [1] }],
  ['no frame', ['message.delta'], null],
])('%s', (_what, frame, read) => {
  if (read === null) expect(readFrame(frame)).toBeNull();
  else expect(readFrame(frame)).toEqual({ ...frame, ...read });
});

test('a stored message without attachments has an empty list of them', () => {
  const stored = { id: 'm', content: null, attachments: null } as unknown as Parameters<
    typeof readMessage
  >[0];
  expect(readMessage(stored)).toMatchObject({ content: '', attachments: [], run_id: null });
});

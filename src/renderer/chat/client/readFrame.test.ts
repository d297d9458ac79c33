import { expect, test } from 'vitest';
import { readFrame, readMessage } from './readFrame';

test.each<[string, object, object | null]>([
  ['a valid frame is unchanged', { type: 'message.delta', run_id: 'r', seq: 4, delta: 'a' }, { delta: 'a' }],
  ['a missing text becomes an empty one', { type: 'tool.call', call_id: 'c', kind: 'x' }, { label: '' }],
  [
    'a text of the wrong type becomes an empty one',
    { type: 'message.segment', text: { a: 1 } },
    { text: '' },
  ],
  [
    'invalid list entries and invalid fields are removed',
    { type: 'user.question', call_id: 'c', questions: ['x', { question: 'Which?', options: 'oak' }] },
    { questions: [{ question: 'Which?', options: null }] },
  ],
  [
    'a failure always has a code and a message',
    { type: 'run.failed', error: 'Oops' },
    { error: { code: '', message: '' } },
  ],
  ['unknown types are kept', { type: 'new.thing', data: [1] }, { data: [1] }],
  ['a value that is not a frame', ['message.delta'], null],
])('%s', (_what, frame, read) => {
  if (read === null) expect(readFrame(frame)).toBeNull();
  else expect(readFrame(frame)).toEqual({ ...frame, ...read });
});

test('a stored message without attachments gets an empty list', () => {
  const stored = { id: 'm', content: null, attachments: null } as unknown as Parameters<
    typeof readMessage
  >[0];
  expect(readMessage(stored)).toMatchObject({ content: '', attachments: [], run_id: null });
});

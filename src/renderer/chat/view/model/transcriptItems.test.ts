import { expect, test } from 'vitest';
import type { ChatMessage } from '../../../../shared/protocol/frames';
import { newAgentRun } from '../../client/runs/newRun';
import type { RunStep } from '../../client/runTypes';
import { localMessageId } from '../../client/session/sessionRecords';
import { says } from '../gallery/sampleSteps';
import { type TranscriptSource, transcriptItems } from './transcriptItems';

const message = (id: string, role: 'user' | 'assistant', fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  chat_id: 'c',
  user_id: null,
  role,
  content: id,
  attachments: [],
  run_id: null,
  created_at: '2024-01-01T12:00:00Z',
  ...fields,
});

function source(messages: readonly ChatMessage[], steps: readonly RunStep[] = []): TranscriptSource {
  const run = newAgentRun({ id: 'r', chat_id: 'c', started_at: '2024-01-01T10:00:00Z', steps });
  return { messages, runs: { r: run }, runOrder: ['r'] };
}

test('a run is placed between the message that started it and its answer', () => {
  const late = message('earlier by its own time', 'user', { created_at: '2024-01-01T09:00:00Z' });
  const asked = message('asked', 'user', { run_id: 'r', created_at: '2024-01-01T11:00:00Z' });
  const answer = message('answer', 'assistant', { run_id: 'r' });
  const items = transcriptItems(source([answer, asked, late]));
  expect(items.map((item) => item.key)).toEqual(['m-earlier by its own time', 'm-asked', 'r-r', 'a-r']);
});

test('a message that the service has not confirmed is marked as starting', () => {
  const unsent = message(localMessageId('next'), 'user', { created_at: '2024-01-01T13:00:00Z' });
  const items = transcriptItems(source([unsent]));
  expect(items.map(({ kind }) => kind)).toEqual(['run', 'user', 'pending']);
});

test("an answer only shows what the narration of its run doesn't contain", () => {
  const steps = [says('I measured  the doors.'), says('Three are wrong.')];
  const answer = (content: string) => message('answer', 'assistant', { run_id: 'r', content });

  const more = transcriptItems(
    source([answer('I measured the doors.\n\nThree are wrong.\n\nSee below.')], steps),
  );
  expect(more).toMatchObject([
    { kind: 'run', collapsedAnswer: null },
    { kind: 'assistant', text: 'See below.' },
  ]);

  const covered = answer('I measured the doors. Three are wrong.');
  expect(transcriptItems(source([covered], steps))).toMatchObject([
    { kind: 'run', collapsedAnswer: covered },
  ]);

  const similar = answer('No doors are missing.');
  expect(transcriptItems(source([similar], [says('No')])).at(-1)).toMatchObject({ text: similar.content });
});

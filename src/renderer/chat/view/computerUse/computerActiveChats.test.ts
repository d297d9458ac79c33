import { expect, test } from 'vitest';
import { newAgentRun } from '../../client/runs/newRun';
import { newChatSession } from '../../client/session/sessionRecords';
import { computerActiveChats } from './computerActiveChats';

test('only the active run of a chat counts', () => {
  const chat = (id: string, activeRunId: string | null) => ({
    ...newChatSession(id, null),
    activeRunId,
    runs: { run: newAgentRun({ id: 'run', chat_id: id, computer_active: true }) },
  });
  const sessions = { a: chat('a', 'run'), b: chat('b', null), c: chat('c', 'other'), d: chat('d', 'run') };
  expect(computerActiveChats({ sessions })).toBe('a,d');
  expect(computerActiveChats({ sessions: {} })).toBe('');
});

import { expect, test } from 'vitest';
import { hasOpenGate } from '../../client/runs/gates';
import { newAgentRun } from '../../client/runs/newRun';
import type { AgentRun, RunStep } from '../../client/runTypes';
import { approvalStep, questionStep, says, tool } from '../gallery/sampleSteps';
import { isWaitingForSubagents, openSubagentGates, showsThinking } from './liveActivity';

const run = (fields: Partial<AgentRun>) => newAgentRun({ id: 'r', chat_id: 'c', ...fields });
const question = questionStep([{ question: 'Which?', options: null }]);

test.each<[string, Partial<AgentRun>, boolean]>([
  ['nothing has arrived yet', {}, true],
  ['a tool is running', { steps: [tool('shell_call', 'ls', { status: 'running' })] }, false],
  ['a tool has finished', { steps: [tool('shell_call', 'ls')] }, true],
  [
    'subagents are starting, which has no row',
    { steps: [tool('spawn_subagents', null, { status: 'running' })] },
    true,
  ],
  ['an answer is being streamed', { steps: [says('So.')], message_draft: 'The' }, false],
  ['an approval is open', { steps: [approvalStep('install', 'x')] }, false],
  ['an approval was given', { steps: [approvalStep('install', 'x', { resolved: true })] }, true],
  ['a question has timed out', { steps: [{ ...question, timedOut: true }] }, true],
  ['the run is waiting for the user', { status: 'waiting_user' }, false],
  ['the run has ended', { status: 'completed' }, false],
  [
    'only a subagent is working',
    { steps: [{ ...tool('shell_call', 'ls', { status: 'running' }), subagent_id: 's' }] },
    true,
  ],
])('shows “Thinking” while %s', (_name, fields, thinking) => {
  expect(showsThinking(run(fields))).toBe(thinking);
});

test('a run that waits for subagents shows that instead', () => {
  const waiting = run({ steps: [tool('wait_subagents', null, { status: 'running' }), says('Meanwhile.')] });
  expect([isWaitingForSubagents(waiting), showsThinking(waiting)]).toEqual([true, false]);
});

test('an open request of a subagent counts too', () => {
  expect(hasOpenGate([{ ...question, subagent_id: 's' }])).toBe(true);
  expect(hasOpenGate([{ ...question, answer: 'This' }])).toBe(false);
});

test('names the subagent that waits, because its request is not among the rows of the run', () => {
  const mine = { ...question, subagent_id: 's' };
  const agent: RunStep = {
    type: 'subagent',
    id: 's',
    title: 'Count the doors',
    status: 'running',
    progress: [],
    started_at: 0,
  };
  const steps = [agent, question, { ...mine, id: 'answered', answer: 'This' }, mine];
  expect(openSubagentGates(run({ steps }))).toEqual([{ gate: mine, agent: 'Count the doors' }]);
  expect(openSubagentGates(run({ steps, status: 'cancelled' }))).toEqual([]);
});

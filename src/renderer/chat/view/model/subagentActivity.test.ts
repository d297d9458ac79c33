import { expect, test } from 'vitest';
import type { PeerMessageStep, RunStep } from '../../client/runTypes';
import { says, tool } from '../gallery/sampleSteps';
import { subagentSteps } from './stepLists';
import { lastActivityLine } from './subagentActivity';

const peer: PeerMessageStep = {
  type: 'peer_message',
  id: 'p',
  text: 'Two\nlines',
  delivered: true,
};

test.each<[string, readonly RunStep[], string]>([
  ['what it said last', [tool('shell_call', 'ls'), says('I compare\nthe plans.')], 'I compare the plans.'],
  ['blank words are passed over', [tool('shell_call', 'ls'), says('\ue200cite')], 'Ran command'],
  ['who wrote to it', [peer], 'Dolva: Two lines'],
  ['nothing', [], ''],
])('%s', (_name, steps, line) => {
  expect(lastActivityLine(steps)).toBe(line);
});

test('the steps of one agent are the same list until something changes', () => {
  const mine = { ...says('Mine.'), subagent_id: 's' };
  const steps: readonly RunStep[] = [
    says('Not mine.'),
    mine,
    { type: 'reasoning', id: 'r', text: 'Hm.', streaming: false, subagent_id: 's' },
  ];
  expect(subagentSteps(steps, 's')).toEqual([mine]);
  expect(subagentSteps(steps, 's')).toBe(subagentSteps(steps, 's'));
});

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
  ['the latest narration', [tool('shell_call', 'ls'), says('I compare\nthe plans.')], 'I compare the plans.'],
  ['blank narration is skipped', [tool('shell_call', 'ls'), says('\ue200cite')], 'Ran command'],
  ['the sender of a message', [peer], 'Dolva: Two lines'],
  ['no activity', [], ''],
])('%s', (_name, steps, line) => {
  expect(lastActivityLine(steps)).toBe(line);
});

test('the steps of a subagent are the same list until something changes', () => {
  const mine = { ...says('Mine.'), subagent_id: 's' };
  const steps: readonly RunStep[] = [
    says('Not mine.'),
    mine,
    { type: 'reasoning', id: 'r', text: 'Hm.', streaming: false, subagent_id: 's' },
  ];
  expect(subagentSteps(steps, 's')).toEqual([mine]);
  expect(subagentSteps(steps, 's')).toBe(subagentSteps(steps, 's'));
});

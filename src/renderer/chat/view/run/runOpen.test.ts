import { expect, test } from 'vitest';
import type { RunStatus } from '../../../../shared/protocol/rest';
import type { RunStep } from '../../client/runTypes';
import { approvalStep } from '../gallery/sampleSteps';
import { firstRunOpen, nextRunOpen } from './runOpen';

const facts = (status: RunStatus, steps: readonly RunStep[] = []) => ({ status, steps });

test.each<[RunStatus, boolean, boolean]>([
  ['completed', false, false],
  ['cancelled', false, false],
  ['failed', false, true],
  ['completed', true, true],
])('a run that ends as %s, kept open %s, is open: %s', (status, keepOpen, open) => {
  expect(nextRunOpen(firstRunOpen(facts('running')), facts(status), keepOpen).open).toBe(open);
});

test('a run closes itself only once', () => {
  const ended = nextRunOpen(firstRunOpen(facts('running')), facts('completed'), false);
  const again = nextRunOpen({ ...ended, open: true }, facts('running'), false);
  expect(nextRunOpen(again, facts('completed'), false).open).toBe(true);
});

test('a new request opens a run that the user had closed', () => {
  const closed = { ...firstRunOpen(facts('running')), open: false };
  expect(nextRunOpen(closed, facts('running'), false)).toBe(closed);
  expect(nextRunOpen(closed, facts('waiting_user', [approvalStep('install', 'x')]), false).open).toBe(true);
});

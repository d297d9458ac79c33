import { expect, test } from 'vitest';
import { addStampedChanges } from './StateTracker';

const stamps = (text: string) => new Map(text.split(' ').map((entry) => [entry.slice(0, 1), entry.slice(1)]));

test('stamps reveal changes that Archicad doesn’t report, each of them once', () => {
  const reported = { added: ['N'], modified: ['M'], deleted: ['D'] };
  const before = stamps('A1 B1 C D1 E1 M1 G1 H1');
  // B has changed, C has its first stamp, E has lost its stamp, G was deleted and X was added. L was added
  // earlier, when it had no stamp.
  const now = stamps('A1 B2 C5 E M2 N1 X1 L1 H1');
  const found = addStampedChanges(reported, before, now, new Map([['L', 'agent']]));
  expect(found).toEqual({
    added: ['N', 'X'],
    modified: ['M', 'B'],
    deleted: ['D', 'G'],
    late: new Map([['agent', ['L']]]),
  });
  expect(addStampedChanges(reported, null, now, new Map())).toMatchObject(reported);
});

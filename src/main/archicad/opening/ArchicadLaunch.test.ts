import { expect, test } from 'vitest';
import type { ArchicadInstance } from '../instances';
import { ArchicadLaunch } from './ArchicadLaunch';

// Only the port and whether a project is open matter to a launch.
const at = (...ports: readonly number[]) =>
  ports.map((port) => ({ port, empty: false }) as unknown as ArchicadInstance);

test.each([
  [
    'has a port of its own',
    [
      [1, 2],
      [11, 12, 99],
    ],
    3,
    'launched',
  ],
  ['gets the port of an Archicad that has ended', [[2], [12, 99]], 1, 'launched'],
  ['may have the port of a busy Archicad, which is only missing in the list', [[2], [11, 12, 99]], 1, 'held'],
  [
    'may have either port, because one Archicad is busy and the other one has ended',
    [[], [12, 99]],
    1,
    'held',
  ],
] as const)('a launched Archicad %s', (_what, [ports, running], port, opened) => {
  const launch = new ArchicadLaunch(0, [11, 12], at(1, 2), true, false, true);
  launch.forgetEnded(at(...ports), running);
  launch.forgetEnded(at(...ports), running);
  expect(launch.openedIn(port)).toBe(opened);
});

import { expect, test } from 'vitest';
import { chipPlace } from './chipPlace';

const room = { width: 1440, height: 900 };

test.each([
  [
    { x: 100, y: 100 },
    { width: 160, height: 28 },
    { x: 122, y: 150 },
  ],
  [
    { x: 1246, y: 810 },
    { width: 160, height: 28 },
    { x: 1268, y: 860 },
  ],
  [
    { x: 1247, y: 811 },
    { width: 160, height: 28 },
    { x: 1075, y: 771 },
  ],
  [
    { x: 300, y: 20 },
    { width: 1300, height: 890 },
    { x: 12, y: 12 },
  ],
])('at %j a label of %j is placed at %j', (point, size, place) => {
  expect(chipPlace(point, size, room)).toEqual(place);
});

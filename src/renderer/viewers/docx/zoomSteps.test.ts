import { expect, test } from 'vitest';
import { nextZoom, previousZoom } from './zoomSteps';

test.each([
  [0.72, 0.67, 0.8],
  [1, 0.9, 1.1],
  [3, 2, 3],
  [0.4, 0.4, 0.5],
])('from %d the buttons zoom to %d and %d', (zoom, smaller, larger) => {
  expect([previousZoom(zoom), nextZoom(zoom)]).toEqual([smaller, larger]);
});

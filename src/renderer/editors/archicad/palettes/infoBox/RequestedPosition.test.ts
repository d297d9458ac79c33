import { expect, test } from 'vitest';
import { RequestedPosition } from './RequestedPosition';

test('positions typed in quick succession are all reached exactly, even if the plan is not up to date', async () => {
  const position = new RequestedPosition();
  let shown = { x: 1, y: 1 };
  const real = { x: 1, y: 1 };
  const moveTo = (change: { x?: number; y?: number }, isAccepted = true) =>
    position.moveTo(
      () => shown,
      change,
      async ({ x, y }) => {
        if (isAccepted) Object.assign(real, { x: real.x + x, y: real.y + y });
        return isAccepted;
      },
    );
  await Promise.all([moveTo({ x: 3 }), moveTo({ x: 9 }, false), moveTo({ x: 5 })]);
  expect(real).toEqual({ x: 5, y: 1 });
  // The plan shows the result of the first move only.
  shown = { x: 3, y: 1 };
  await moveTo({ x: 6, y: 2 });
  expect(real).toEqual({ x: 6, y: 2 });
  // The element has been moved in Archicad.
  Object.assign(real, { x: 20, y: 20 });
  shown = { x: 20, y: 20 };
  await moveTo({ x: 21 });
  expect(real).toEqual({ x: 21, y: 20 });
});

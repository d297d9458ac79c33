import { expect, test, vi } from 'vitest';
import { usePaletteDrag } from './palettes';

test('a handle is dragged from where it was pressed until it is released, and ends only once', () => {
  const handle = Object.assign(new EventTarget(), { setPointerCapture: vi.fn() });
  const point = (type: string, clientX: number) =>
    handle.dispatchEvent(Object.assign(new Event(type), { clientX, clientY: 0 }));
  const moves: number[] = [];
  const onEnd = vi.fn();
  const press = { currentTarget: handle, clientX: 50, clientY: 0, pointerId: 1, preventDefault: vi.fn() };
  // Only the fields of React's event that the handler reads.
  usePaletteDrag((dx) => moves.push(dx), onEnd)(press as unknown as React.PointerEvent<HTMLElement>);
  for (const x of [60, 30]) point('pointermove', x);
  point('pointercancel', 30);
  point('pointermove', 90);
  point('pointerup', 90);
  expect(moves).toEqual([10, -20]);
  expect(onEnd).toHaveBeenCalledOnce();
});

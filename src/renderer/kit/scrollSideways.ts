import type { WheelEvent } from 'react';

/** Lets a mouse wheel scroll a row that is wider than its place. Without this, only a touchpad could. */
export function scrollSideways({ currentTarget, deltaX, deltaY }: WheelEvent<HTMLElement>): void {
  if (deltaX === 0) currentTarget.scrollLeft += deltaY;
}

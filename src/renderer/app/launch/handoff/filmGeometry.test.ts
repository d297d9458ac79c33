import { expect, test } from 'vitest';
import { MARK_VIEW_BOX } from '../../../kit/logo/markShape';
import {
  FILM_FRAME,
  FILM_MARK_INK,
  FILM_WORD_BOX,
  filmMarkBox,
  fitFilmFrame,
  LOCKUP_MARK_INK,
  mapFilmRect,
} from './filmGeometry';

test('the drawn mark covers the mark in the film', () => {
  const [left = 0, top = 0, side = 0] = MARK_VIEW_BOX.split(' ').map(Number);
  const box = filmMarkBox();
  const scale = box.w / side;
  expect(box.x + (LOCKUP_MARK_INK.x - left) * scale).toBeCloseTo(FILM_MARK_INK.x, 0);
  expect(box.y + (LOCKUP_MARK_INK.y - top) * scale).toBeCloseTo(FILM_MARK_INK.y, 0);
  expect(box).toEqual({
    x: expect.closeTo(239.53, 2),
    y: expect.closeTo(336.14, 2),
    w: expect.closeTo(771.03, 2),
    h: expect.closeTo(771.03, 2),
  });
  expect(FILM_WORD_BOX).toEqual({
    x: expect.closeTo(1007.38, 2),
    y: expect.closeTo(604.85, 2),
    w: expect.closeTo(1279.43, 2),
    h: expect.closeTo(327.14, 2),
  });
});

test.each([
  [1280, 900, { x: 0, y: 90, w: 1280, h: 720 }],
  [1600, 720, { x: 160, y: 0, w: 1280, h: 720 }],
])('in a window of %i × %i, the whole frame is shown in the centre', (width, height, frame) => {
  expect(mapFilmRect(FILM_FRAME, fitFilmFrame(width, height))).toEqual(frame);
});

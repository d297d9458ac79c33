/*
 * Position of the logo in the film's last frame. Values named `FILM_…` are pixels of this frame, and values
 * named `LOCKUP_…` are coordinates of the logo drawing.
 *
 * After a change of the film, measure `FILM_MARK_INK` on a frame near its end (the bounds of the bright
 * pixels at half coverage), and adapt the background in `LaunchHandoff` to the dark pixels of that frame.
 */

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

export const FILM_FRAME: Rect = { x: 0, y: 0, w: 2560, h: 1440 };
export const FILM_MARK_INK: Rect = { x: 287, y: 383, w: 677, h: 676 };

const LOCKUP_MARK_VIEW: Rect = { x: 198, y: 160, w: 400, h: 400 };
export const LOCKUP_MARK_INK: Rect = { x: 222.627, y: 184.31, w: 351.222, h: 350.694 };
export const LOCKUP_WORD_BOX: Rect = { x: 596.35, y: 299.4, w: 663.75, h: 169.714 };

/** Film pixels per unit of the logo drawing. */
export const INK_SCALE = (FILM_MARK_INK.w / LOCKUP_MARK_INK.w + FILM_MARK_INK.h / LOCKUP_MARK_INK.h) / 2;

export const FILM_WORD_BOX: Rect = {
  x: FILM_MARK_INK.x + (LOCKUP_WORD_BOX.x - LOCKUP_MARK_INK.x) * INK_SCALE,
  y: FILM_MARK_INK.y + (LOCKUP_WORD_BOX.y - LOCKUP_MARK_INK.y) * INK_SCALE,
  w: LOCKUP_WORD_BOX.w * INK_SCALE,
  h: LOCKUP_WORD_BOX.h * INK_SCALE,
};

/** Returns the box in which the mark must be drawn to cover the mark in the film. */
export function filmMarkBox(): Rect {
  const side = LOCKUP_MARK_VIEW.w * INK_SCALE;
  const inkCentreX = LOCKUP_MARK_INK.x + LOCKUP_MARK_INK.w / 2 - LOCKUP_MARK_VIEW.x;
  const inkCentreY = LOCKUP_MARK_INK.y + LOCKUP_MARK_INK.h / 2 - LOCKUP_MARK_VIEW.y;
  return {
    x: FILM_MARK_INK.x + FILM_MARK_INK.w / 2 - inkCentreX * INK_SCALE,
    y: FILM_MARK_INK.y + FILM_MARK_INK.h / 2 - inkCentreY * INK_SCALE,
    w: side,
    h: side,
  };
}

export interface FrameFit {
  readonly scale: number;
  readonly offsetX: number;
  readonly offsetY: number;
}

/** Returns the scale and offset that show the whole frame in the centre of the window. */
export function fitFilmFrame(width: number, height: number): FrameFit {
  const scale = Math.min(width / FILM_FRAME.w, height / FILM_FRAME.h);
  return {
    scale,
    offsetX: (width - FILM_FRAME.w * scale) / 2,
    offsetY: (height - FILM_FRAME.h * scale) / 2,
  };
}

export function mapFilmRect({ x, y, w, h }: Rect, { scale, offsetX, offsetY }: FrameFit): Rect {
  return { x: offsetX + x * scale, y: offsetY + y * scale, w: w * scale, h: h * scale };
}

import {
  FILM_MARK_INK,
  INK_SCALE,
  LOCKUP_MARK_INK,
} from '../../src/renderer/app/launch/handoff/filmGeometry';
import { WORDMARK, WORDMARK_PLACE } from '../../src/renderer/app/launch/handoff/lettering';
import { MARK_INK, pathOf } from '../../src/renderer/kit/logo/markShape';
import { BEAT, bar, LANDING, smooth } from './beats';

const INK = '#f7f7f9';
const [MAST = [], LEG = []] = MARK_INK;
/** Direction from the joint to the foot of the leg. */
const LEG_WAY = { x: 0.748, y: 0.6637 };

function legUpTo(part: number): Path2D {
  const along = LEG.map(([x, y]) => x * LEG_WAY.x + y * LEG_WAY.y);
  const from = Math.min(...along);
  const to = Math.max(...along);
  const limit = from + (to - from) * part;
  const points = LEG.map(([x, y], i): [number, number] => {
    const over = Math.max(0, (along[i] ?? 0) - limit);
    return [x - over * LEG_WAY.x, y - over * LEG_WAY.y];
  });
  return new Path2D(`${pathOf(points)}Z`);
}

/** Returns the construction lines of the logo. */
function construction(): Path2D {
  const lines = new Path2D();
  for (const outline of MARK_INK) {
    for (const [i, [x, y]] of outline.entries()) {
      const [toX, toY] = outline[(i + 1) % outline.length] ?? [x, y];
      const dx = toX - x;
      const dy = toY - y;
      const reach = 1500 / Math.hypot(dx, dy);
      lines.moveTo(x - dx * reach, y - dy * reach);
      lines.lineTo(x + dx * reach, y + dy * reach);
    }
  }
  const { x, y, scale } = WORDMARK_PLACE;
  for (const [cx, cy, radius] of [
    [91, 107, 93],
    [91, 107, 63],
    [290, 132.571, 70],
    [290, 132.571, 40],
    [683.5, 132.571, 70],
    [683.5, 132.571, 40],
  ] as const) {
    lines.moveTo(x + (cx + radius) * scale, y + cy * scale);
    lines.arc(x + cx * scale, y + cy * scale, radius * scale, 0, 2 * Math.PI);
  }
  return lines;
}
const CONSTRUCTION = construction();

/** Draws the logo of the last frame, and the animation that leads to it. */
export function drawLockup(picture: CanvasRenderingContext2D, time: number): void {
  if (time < bar(11, 2)) return;
  picture.save();
  picture.translate(
    FILM_MARK_INK.x - LOCKUP_MARK_INK.x * INK_SCALE,
    FILM_MARK_INK.y - LOCKUP_MARK_INK.y * INK_SCALE,
  );
  picture.scale(INK_SCALE, INK_SCALE);
  picture.strokeStyle = INK;
  picture.fillStyle = INK;

  picture.globalAlpha =
    0.16 * smooth(bar(11, 3), bar(12, 1), time) * (1 - smooth(bar(12, 2.5), LANDING, time));
  picture.lineWidth = 0.9;
  picture.stroke(CONSTRUCTION);

  picture.globalAlpha = smooth(bar(12), bar(12, 1.2), time);
  picture.fill(new Path2D(`${pathOf(MAST)}Z`));
  const fall = Math.max(0, (time - LANDING) / BEAT + 1);
  picture.globalAlpha = 1;
  if (fall > 0) picture.fill(legUpTo(Math.min(1, fall * fall)));

  picture.translate(WORDMARK_PLACE.x, WORDMARK_PLACE.y);
  picture.scale(WORDMARK_PLACE.scale, WORDMARK_PLACE.scale);
  for (const [i, letter] of WORDMARK.entries()) {
    picture.globalAlpha = smooth(bar(12, 1.4 + i * 0.3), bar(12, 2.4 + i * 0.3), time);
    picture.fill(new Path2D(letter), 'evenodd');
  }
  picture.restore();
}

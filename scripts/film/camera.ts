import { bar } from './beats';
import { lookFrom, perspective, times, type View } from './matrices';
import { add, type Vec } from './solids';

interface Look {
  readonly at: number;
  readonly target: Vec;
  /** Angles of the camera in degrees: around the hall, starting at its front, and above the ground. */
  readonly round: number;
  readonly up: number;
  readonly distance: number;
  /** Visible height at the target in metres. */
  readonly height: number;
}

/** Camera positions, grouped by shot. Each shot is one continuous movement, followed by a cut. */
const SHOTS: readonly (readonly Look[])[] = [
  [
    { at: 0, target: [0, 0, 0], round: 90, up: 89.9, distance: 300, height: 34 },
    { at: bar(2), target: [-1, 0, 0], round: 87, up: 89.9, distance: 300, height: 48 },
    { at: bar(3, 1), target: [0, 0, 0], round: 81, up: 82, distance: 260, height: 50 },
    { at: bar(4, 3), target: [0, 4, 0], round: 60, up: 36, distance: 130, height: 42 },
    { at: bar(7), target: [0, 5.5, 0], round: 38, up: 20, distance: 80, height: 38 },
    { at: bar(8), target: [0, 6, 0], round: 30, up: 10, distance: 66, height: 35 },
  ],
  [
    { at: bar(8), target: [-0.4, 3, -18], round: 2, up: 0, distance: 6, height: 7 },
    { at: bar(10), target: [-0.3, 3.4, -18], round: 1, up: 0, distance: 30, height: 30 },
    { at: bar(11), target: [1, 7, -6], round: 0, up: 0, distance: 56, height: 42 },
    { at: bar(12), target: [15.28, 7.914, 18], round: 0, up: 0, distance: 2200, height: 33.61 },
    { at: bar(14), target: [15.28, 7.914, 18], round: 0, up: 0, distance: 2200, height: 33.61 },
  ],
];

const numbersOf = ({ target, round, up, distance, height }: Look) => [
  ...target,
  round,
  up,
  Math.log(distance),
  Math.log(height),
];

/** Interpolates smoothly between the camera positions, without overshooting. */
function between(looks: readonly Look[], time: number): readonly number[] {
  const values = looks.map(numbersOf);
  const last = looks.length - 1;
  const next = Math.max(
    1,
    looks.findIndex(({ at }) => at > time),
  );
  const span = (looks[next]?.at ?? 0) - (looks[next - 1]?.at ?? 0);
  const part = (time - (looks[next - 1]?.at ?? 0)) / span;

  return numbersOf(looks[next] as Look).map((to, i) => {
    const from = values[next - 1]?.[i] ?? 0;
    /** Returns the speed at which the value changes before a position. */
    const pace = (look: number) => {
      const end = Math.min(last, Math.max(1, look));
      const passed = (looks[end]?.at ?? 0) - (looks[end - 1]?.at ?? 0);
      return ((values[end]?.[i] ?? 0) - (values[end - 1]?.[i] ?? 0)) / passed;
    };
    const paceAt = (look: number) => {
      const before = pace(look);
      const after = pace(look + 1);
      return before * after <= 0 ? 0 : (2 * before * after) / (before + after);
    };
    const p2 = part ** 2;
    const p3 = part ** 3;
    return (
      (2 * p3 - 3 * p2 + 1) * from +
      (p3 - 2 * p2 + part) * paceAt(next - 1) * span +
      (3 * p2 - 2 * p3) * to +
      (p3 - p2) * paceAt(next) * span
    );
  });
}

export function viewAt(time: number, aspect: number): View {
  const shot = SHOTS.findLast(([first]) => first && first.at <= time) ?? [];
  const [x = 0, y = 0, z = 0, round = 0, up = 0, logDistance = 0, logHeight = 0] = between(shot, time);
  const a = (round * Math.PI) / 180;
  const e = (up * Math.PI) / 180;
  const distance = Math.exp(logDistance);
  const out: Vec = [Math.cos(e) * Math.sin(a), Math.sin(e), Math.cos(e) * Math.cos(a)];
  const above: Vec = [-Math.sin(e) * Math.sin(a), Math.cos(e), -Math.sin(e) * Math.cos(a)];
  const tangent = Math.exp(logHeight) / 2 / distance;
  const near = Math.max(0.3, distance - 70);
  const far = distance + 170;
  const eye = lookFrom(add([x, y, z], out, distance), [x, y, z], above);
  return {
    view: times(perspective(tangent, aspect, near, far), eye),
    lift: (0.0008 * distance * far * near) / (far - near),
  };
}

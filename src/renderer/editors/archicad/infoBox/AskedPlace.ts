import type { PlanPoint } from '../../../../shared/cad/plan';

const isSame = (a: PlanPoint, b: PlanPoint) => Math.hypot(a.x - b.x, a.y - b.y) < 1e-6;

/**
 * Where an element is after the moves that were asked for: the plan shows each of them only a while later, and a
 * way from there would be added to the last one.
 */
export class AskedPlace {
  /** The places that the plan may still show, the last one asked for at the end. */
  #path: readonly PlanPoint[] = [];
  #last: Promise<unknown> = Promise.resolve();

  /** One after the other. `move` answers whether it was done, or will be. */
  goTo(
    shown: () => PlanPoint,
    change: Partial<PlanPoint>,
    move: (by: PlanPoint) => Promise<boolean>,
  ): Promise<boolean> {
    const run = async () => {
      const now = shown();
      const at = this.#path.findIndex((place) => isSame(place, now));
      this.#path = at < 0 ? [now] : this.#path.slice(at);
      const from = this.#path.at(-1) ?? now;
      const to = { ...from, ...change };
      const isTaken = await move({ x: to.x - from.x, y: to.y - from.y });
      if (isTaken) this.#path = [...this.#path, to];
      return isTaken;
    };
    const moved = this.#last.then(run);
    this.#last = moved.catch(() => {});
    return moved;
  }
}

import type { PlanPoint } from '../../../../../shared/cad/plan';

const isSame = (a: PlanPoint, b: PlanPoint) => Math.hypot(a.x - b.x, a.y - b.y) < 1e-6;

/**
 * Tracks the position of an element after all requested moves. The plan shows each move with a delay, so a
 * distance measured from there would repeat the previous move.
 */
export class RequestedPosition {
  /** Positions that the plan may still show. The last one is the most recently requested position. */
  #path: readonly PlanPoint[] = [];
  #last: Promise<unknown> = Promise.resolve();

  /**
   * Moves an element to a position. Moves run one after another. `move` returns whether the move was or will
   * be carried out.
   */
  moveTo(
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
      const isAccepted = await move({ x: to.x - from.x, y: to.y - from.y });
      if (isAccepted) this.#path = [...this.#path, to];
      return isAccepted;
    };
    const moved = this.#last.then(run);
    this.#last = moved.catch(() => {});
    return moved;
  }
}

import type { Action, Fields } from './program';

/** How the next requests go wrong. */
export type Failure =
  | { readonly kind: 'refusal'; readonly code: number; readonly message: string }
  | { readonly kind: 'delay'; readonly ms: number }
  /** The connection ends without an answer. */
  | { readonly kind: 'cut' }
  /** The same, after the program has done what it was asked. */
  | { readonly kind: 'lose' }
  /** Half of the answer comes, and then nothing. */
  | { readonly kind: 'stall' };

interface Planned {
  readonly failure: Failure;
  /** Null for any. */
  readonly command: string | null;
  skip: number;
  times: number;
}

const numberIn = (fields: Fields, name: string, otherwise: number): number => {
  const value = fields[name] ?? otherwise;
  if (typeof value !== 'number' || value < 0) throw new Error(`"${name}" must be a number from 0`);
  return value;
};

/** What goes wrong, planned by the control route. */
export class Failures {
  private planned: readonly Planned[] = [];

  readonly actions: Readonly<Record<string, Action>> = {
    fail: (fields) =>
      this.plan(fields, {
        kind: 'refusal',
        code: numberIn(fields, 'code', 1),
        message: typeof fields.message === 'string' ? fields.message : 'It went wrong',
      }),
    delay: (fields) =>
      this.plan(
        { times: Number.MAX_SAFE_INTEGER, ...fields },
        { kind: 'delay', ms: numberIn(fields, 'ms', 1000) },
      ),
    cut: (fields) => this.plan(fields, { kind: 'cut' }),
    lose: (fields) => this.plan(fields, { kind: 'lose' }),
    stall: (fields) => this.plan(fields, { kind: 'stall' }),
    heal: () => {
      this.planned = [];
    },
  };

  /** What is planned for this request; each plan counts the requests that it concerns. */
  next(command: string): readonly Failure[] {
    const due = this.planned.filter((plan) => {
      if (plan.command !== null && plan.command !== command) return false;
      if (plan.skip > 0) {
        plan.skip -= 1;
        return false;
      }
      plan.times -= 1;
      return true;
    });
    this.planned = this.planned.filter(({ times }) => times > 0);
    return due.map(({ failure }) => failure);
  }

  /** `after` is the number of requests that still go well. */
  private plan(fields: Fields, failure: Failure): void {
    const { command = null } = fields;
    if (command !== null && typeof command !== 'string') throw new Error('"command" must be a text');
    const skip = numberIn(fields, 'after', 0);
    const times = numberIn(fields, 'times', 1);
    this.planned = [...this.planned, { failure, command, skip, times }];
  }
}

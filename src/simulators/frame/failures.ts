import type { Action, Fields } from './program';

/** A failure that is planned for one of the next requests. */
export type Failure =
  | { readonly kind: 'refusal'; readonly code: number; readonly message: string }
  | { readonly kind: 'delay'; readonly ms: number }
  /** The connection is closed without a response, and the request isn't carried out. */
  | { readonly kind: 'cut' }
  /** The program carries out the request, but the connection is closed without a response. */
  | { readonly kind: 'lose' }
  /** The first half of the response is sent, and then nothing more. */
  | { readonly kind: 'stall' };

interface Planned {
  readonly failure: Failure;
  /** Command that fails; null for any command. */
  readonly command: string | null;
  skip: number;
  times: number;
}

const numberIn = (fields: Fields, name: string, otherwise: number): number => {
  const value = fields[name] ?? otherwise;
  if (typeof value !== 'number' || value < 0) throw new Error(`"${name}" must be a number from 0`);
  return value;
};

/** Failures that tests and developers plan through the control route. */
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

  /** Returns the failures that are due for a request, and updates the counters of all plans that match it. */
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

  /** Plans a failure. `after` is the number of matching requests that still succeed before it. */
  private plan(fields: Fields, failure: Failure): void {
    const { command = null } = fields;
    if (command !== null && typeof command !== 'string') throw new Error('"command" must be a text');
    const skip = numberIn(fields, 'after', 0);
    const times = numberIn(fields, 'times', 1);
    this.planned = [...this.planned, { failure, command, skip, times }];
  }
}

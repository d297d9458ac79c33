import { setImmediate } from 'node:timers/promises';
import { isRecord } from '../../../shared/isRecord';
import { itemsOf } from '../../../shared/read';
import { ArchicadBridgeError, officialCall, tapirCall } from '../bridge';
import { archicadRefusalAdvice } from '../waitTexts';

type Fields = Readonly<Record<string, unknown>>;

/** Time limit in ms for one command. A drawing, or the bodies of a few morphs, can take Archicad minutes. */
const PLAN_COMMAND_MS = 120_000;

/** Runs the commands that read the data of a plan from one Archicad. */
export interface PlanCommandClient {
  readonly port: number;
  official(name: string, parameters?: Fields): Promise<Fields>;
  tapir(name: string, parameters?: Fields): Promise<Fields>;
}

/** Returns a client that sends no further commands once the signal is aborted. */
export function planCommandClient(port: number, signal?: AbortSignal): PlanCommandClient {
  return {
    port,
    async official(name, parameters) {
      signal?.throwIfAborted();
      return officialCall(port, name, parameters, PLAN_COMMAND_MS);
    },
    async tapir(name, parameters) {
      signal?.throwIfAborted();
      return tapirCall(port, name, parameters, PLAN_COMMAND_MS, 'the Archicad plugin reported an error');
    },
  };
}

/**
 * Runs a task whose result a plan can do without. Errors that would also affect all other parts are thrown:
 * an incomplete plan must not replace the last good one, and the parts must not wait one after the other for
 * an Archicad that hangs. `mayTakeLong` allows a timeout, for requests that may be too large for a working
 * Archicad.
 */
export async function ignoreFailure(
  task: () => Promise<void>,
  onFailure: (message: string) => void = () => {},
  { mayTakeLong = false } = {},
): Promise<void> {
  try {
    await task();
  } catch (error) {
    if (!(error instanceof Error) || endsReading(error, mayTakeLong)) throw error;
    onFailure(error.message);
  }
}

function endsReading(error: Error, mayTakeLong: boolean): boolean {
  if (error.name === 'AbortError') return true;
  if (!(error instanceof ArchicadBridgeError)) return false;
  if (error.code === 'timeout') return !mayTakeLong;
  return error.code === 'unreachable' || archicadRefusalAdvice(error.message, '') !== null;
}

/**
 * Sends one request for each batch of a long list, and passes the entry for each item to `take`. Archicad
 * returns the entries in the order of the request. The next batch is requested before `take` gets the last
 * one, so that Archicad is never idle.
 */
export async function askInBatches<Item>(
  items: readonly Item[],
  size: number,
  ask: (batch: readonly Item[]) => Promise<unknown>,
  take: (item: Item, answer: Fields | null) => void,
): Promise<void> {
  const batchAt = (start: number) => items.slice(start, start + size);
  let pending = items.length > 0 ? ask(batchAt(0)) : undefined;
  for (let start = 0; start < items.length; start += size) {
    const answers = itemsOf(await pending);
    if (start + size < items.length) {
      pending = ask(batchAt(start + size));
      // The request may fail before the loop awaits it.
      pending.catch(() => {});
      await requestSent();
    }
    batchAt(start).forEach((item, index) => {
      const answer = answers[index];
      take(item, isRecord(answer) ? answer : null);
    });
  }
}

/** Waits until a request was sent. Node connects and writes in separate turns of the event loop. */
const requestSent = async (): Promise<void> => {
  await setImmediate();
  await setImmediate();
};

const counts = new Intl.NumberFormat('en-US');

/** Returns a text such as "Reading elements… 1,200 / 10,000". */
export const countedProgress = (text: string, done: number, total: number): string =>
  `${text}… ${counts.format(done)} / ${counts.format(total)}`;

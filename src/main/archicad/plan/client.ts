import { setImmediate } from 'node:timers/promises';
import { isRecord } from '../../../shared/isRecord';
import { itemsOf } from '../../../shared/read';
import { ArchicadBridgeError, officialCall, tapirCall } from '../bridge';
import { archicadRefusalAdvice } from '../waitTexts';

type Fields = Readonly<Record<string, unknown>>;

/** A drawing or the bodies of a few morphs can take Archicad minutes. */
const PLAN_COMMAND_MS = 120_000;

/** Asks one Archicad for everything that a plan consists of. */
export interface PlanCommandClient {
  readonly port: number;
  official(name: string, parameters?: Fields): Promise<Fields>;
  tapir(name: string, parameters?: Fields): Promise<Fields>;
}

/** After the signal no further command is sent. */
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
 * For what a plan can do without. A failure that would keep back all the rest as well is thrown: a plan with
 * nothing but holes must not take the place of the last good one, nor may each of its parts wait for an Archicad
 * that hangs. `mayTakeLong` is for what may be too much for one answer though Archicad works.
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
 * Asks for a long list in pieces. Archicad tells by the place alone which entry an answer is for. It already
 * works on the next piece while `take` gets the last one.
 */
export async function askInBatches<Item>(
  items: readonly Item[],
  size: number,
  ask: (batch: readonly Item[]) => Promise<unknown>,
  take: (item: Item, answer: Fields | null) => void,
): Promise<void> {
  const batchAt = (start: number) => items.slice(start, start + size);
  let asked = items.length > 0 ? ask(batchAt(0)) : undefined;
  for (let start = 0; start < items.length; start += size) {
    const answers = itemsOf(await asked);
    if (start + size < items.length) {
      asked = ask(batchAt(start + size));
      // It may fail before the loop comes back to it.
      asked.catch(() => {});
      await requestSent();
    }
    batchAt(start).forEach((item, place) => {
      const answer = answers[place];
      take(item, isRecord(answer) ? answer : null);
    });
  }
}

/** A request leaves only when the core comes to it, first to connect and then to write. */
const requestSent = async (): Promise<void> => {
  await setImmediate();
  await setImmediate();
};

const counts = new Intl.NumberFormat('en-US');

/** "Reading elements… 1,200 / 10,000" */
export const countedProgress = (text: string, done: number, total: number): string =>
  `${text}… ${counts.format(done)} / ${counts.format(total)}`;

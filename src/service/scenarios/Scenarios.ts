import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { ActiveRun } from '../chat/ActiveRun';
import type { ReplyFrame } from '../chat/clientFrame';
import { ServiceFailure } from '../failure';
import { parseScenario, type ScenarioFrame, type ScenarioStep } from './scenario';

const TIME_LIMIT_MS = 10_000;

interface Refusal {
  readonly method: string;
  /** Full path, such as "/api/v1/projects". */
  readonly path: string;
  readonly status: number;
  readonly code?: string;
  readonly message?: string;
  /** Time in seconds. */
  readonly retry_after?: number;
}

/** Plays scenario files, and refuses requests to test how the app handles errors. */
export class Scenarios {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /**
   * Throws if `refusals.json` lists the request. Tests create and delete that file while the service runs.
   */
  refuse(method: string, path: string): void {
    const text = this.#read('refusals');
    if (text === null) return;
    const refusals: readonly Refusal[] = JSON.parse(text);
    const refusal = refusals.find((each) => each.method === method && each.path === path);
    if (!refusal) return;
    const { status, code = 'refused', message = 'The test refuses this request.', retry_after } = refusal;
    throw new ServiceFailure(status, code, message, retry_after);
  }

  /** Plays the scenario that a message names. Returns false if it names none. */
  async play(run: ActiveRun, message: string): Promise<boolean> {
    const [, name] = /^scenario ([\w-]+)$/.exec(message.trim()) ?? [];
    if (name === undefined) return false;
    try {
      const text = this.#read(name);
      if (text === null) throw new Error(`There is no scenario “${name}” in ${this.#folder}.`);
      for (const [index, step] of parseScenario(text).steps.entries()) await playStep(run, step, index);
    } catch (error) {
      if (run.over) throw error;
      run.fail({ code: 'scenario_failed', message: (error as Error).message });
    }
    return true;
  }

  #read(name: string): string | null {
    try {
      return readFileSync(join(this.#folder, `${name}.json`), 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
      throw error;
    }
  }
}

async function playStep(run: ActiveRun, step: ScenarioStep, index: number): Promise<void> {
  if ('send' in step) {
    for (const frame of step.send) send(run, frame);
    return;
  }
  const { wait, within_ms = TIME_LIMIT_MS } = step;
  const { type, call_id, ...rest } = withOwnCall(run, wait);
  const reply = await run.replies.nextWithin(
    within_ms,
    (frame): frame is ReplyFrame => frame.type === type && frame.call_id === (call_id ?? frame.call_id),
  );
  const fields = new Map(Object.entries(reply ?? {}));
  const asWanted = Object.entries(rest).every(([name, value]) => isDeepStrictEqual(fields.get(name), value));
  if (reply && asWanted) return;
  const came = reply ? `got ${JSON.stringify(reply)}` : `nothing came in ${within_ms} ms`;
  throw new Error(`Step ${index + 1} waited for ${JSON.stringify(wait)} and ${came}.`);
}

function send(run: ActiveRun, frame: ScenarioFrame): void {
  if (frame.type === 'message.completed') run.addAnswer(frame.content);
  else run.emit(withOwnCall(run, frame));
}

/** Makes call ids unique for each run, because the app stores the results of calls by id. */
function withOwnCall<Frame extends object>(run: ActiveRun, frame: Frame): Frame {
  return 'call_id' in frame ? { ...frame, call_id: `${run.id}:${frame.call_id}` } : frame;
}

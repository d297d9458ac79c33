import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { ActiveRun } from '../../chat/ActiveRun';
import type { Worker } from '../../chat/ActiveRuns';
import type { ReplyFrame } from '../../chat/clientFrame';
import { parseScenario, type ScenarioFrame, type ScenarioStep } from './scenario';

const TIME_LIMIT_MS = 10_000;

/** Returns a worker that plays the scenario named by a message, and leaves all other messages to the agent. */
export function scenarioWorker(folder: string, agent: Worker): Worker {
  return async (run, request) => {
    const [, name] = /^scenario ([\w-]+)$/.exec(request.message.trim()) ?? [];
    if (name === undefined) return agent(run, request);
    try {
      const { steps } = parseScenario(readFileSync(join(folder, `${name}.json`), 'utf8'));
      for (const [index, step] of steps.entries()) await playStep(run, step, index);
    } catch (error) {
      if (run.over) throw error;
      run.fail({ code: 'scenario_failed', message: (error as Error).message });
    }
  };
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

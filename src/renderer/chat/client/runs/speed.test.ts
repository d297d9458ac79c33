import { expect, it } from 'vitest';
import type { RunEvent, RunFrame } from '../../../../shared/protocol/frames';
import { applyRunEvent } from './applyRunEvent';
import { newAgentRun } from './newRun';

/** Returns the events of a very long run, which repeats reasoning, narration and a tool call. */
function longRun(rounds: number, deltasPerRound: number): readonly RunFrame[] {
  const frames: RunFrame[] = [];
  const add = (event: RunEvent) => frames.push({ run_id: 'r', seq: frames.length + 1, ...event } as RunFrame);
  for (let round = 0; round < rounds; round++) {
    const call_id = `call-${round}`;
    for (let delta = 0; delta < deltasPerRound; delta++) {
      add({ type: 'reasoning.delta', delta: `thought ${round} part ${delta} ` });
    }
    add({
      type: 'reasoning.step',
      text: `thought ${round} as a whole, longer than all of its parts together`,
    });
    add({ type: 'tool.call', call_id, kind: 'shell_call', label: `step ${round}` });
    add({ type: 'tool.result', call_id, ok: true, summary: 'done' });
  }
  return frames;
}

it('applies 20,000 deltas to 5,000 steps without searching them each time', () => {
  const frames = longRun(2_500, 8);
  const start = process.cpuUsage();
  const run = frames.reduce(applyRunEvent, newAgentRun({ id: 'r', chat_id: 'c' }));
  const { user } = process.cpuUsage(start);
  expect(run.steps).toHaveLength(5_000);
  // Takes a third of a second on a desktop computer. Without the index of the steps it would take many
  // seconds.
  expect(user / 1_000).toBeLessThan(4_000);
});

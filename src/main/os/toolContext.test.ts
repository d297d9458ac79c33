import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { currentToolContext, runWithToolContext } from './toolContext';

test('each task has its own context, also after asynchronous steps', async () => {
  const work = (callId: string) =>
    runWithToolContext({ callId, runId: 'run' }, async () => {
      await wait(2);
      const inner = await runWithToolContext({ callId: `${callId} inner`, runId: 'run' }, async () => {
        await wait(1);
        return currentToolContext()?.callId;
      });
      return [inner, currentToolContext()?.callId];
    });
  expect(await Promise.all([work('a'), work('b')])).toEqual([
    ['a inner', 'a'],
    ['b inner', 'b'],
  ]);
  expect(currentToolContext()).toBeNull();
});

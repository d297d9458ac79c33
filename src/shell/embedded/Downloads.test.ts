import { expect, test } from 'vitest';
import { Notice } from '../../shared/lifecycle';
import { Downloads } from './Downloads';

test('a download fails if the browser ends before the user has chosen where to save the file', async () => {
  const onGone = new Notice();
  const states: unknown[] = [];
  let choose = (_path: string) => {};
  const downloads = new Downloads(
    { onGone, send: async () => ({}) } as never,
    '/loading',
    () => new Promise((resolve) => (choose = resolve)),
  );
  const host = {
    destroyed: false,
    push: (_name: string, { state }: { state: string }) => states.push(state),
  };
  const view = { host, usedAt: 0, sessions: { target: {} }, progress: { document: '' } };
  downloads.begin({ guid: 'a', suggestedFilename: 'plan.pdf', frameId: '', url: '' }, view as never);
  await Promise.resolve();
  onGone.emit();
  choose('/home/plan.pdf');
  await expect.poll(() => states).toEqual(['failed']);
});

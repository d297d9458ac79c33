import { expect, test, vi } from 'vitest';
import { Notice } from '../shared/lifecycle';
import type { PageMessage } from '../shared/pageWire';
import { makeDolvaApi } from './dolvaApi';

/** Returns a fake connection whose core gives the same response to every request. */
function connect(answer: () => Promise<unknown> = async () => null) {
  const posted: PageMessage[] = [];
  const notices = new Map<string, Notice<readonly unknown[]>>();
  const follow = (channel: string) => {
    const notice = notices.get(channel) ?? new Notice<readonly unknown[]>();
    notices.set(channel, notice);
    return notice;
  };
  const request = (make: (id: number) => PageMessage) => {
    posted.push(make(1));
    return answer();
  };
  const post = (message: PageMessage) => void posted.push(message);
  return { posted, follow, dolva: makeDolvaApi({ post, request, follow }, 'linux', () => '') };
}

test('some methods convert their arguments', async () => {
  const { dolva, posted } = connect();
  dolva.sync.runEnded('c1');
  // Invalid value that a page without type checking might pass.
  const yes = 'yes' as unknown as boolean;
  const ceiling = { story: 0, kind: 'ceiling', viewId: null } as const;
  await dolva.models.readArchicadView('a.pln', 'view', yes, true);
  await dolva.models.readRevitViewPlan('a.rvt', ceiling, yes);
  await dolva.fs.readImageDataUrl('a.png', undefined);
  expect(posted).toEqual([
    ['send', 'dolva:sync:run-ended', [{ chat_id: 'c1' }]],
    ['request', 1, 'dolva:models:archicad-view', ['a.pln', 'view', false, true]],
    ['request', 1, 'dolva:models:revit-view-plan', ['a.rvt', ceiling, false]],
    ['request', 1, 'dolva:fs:read-image-data-url', ['a.png']],
  ]);
});

test('an error from the core contains the name of its channel', async () => {
  const { dolva } = connect(() => Promise.reject('Error: Not a file'));
  await expect(dolva.fs.stat('x')).rejects.toThrow(
    "Error invoking remote method 'dolva:fs:stat': Error: Not a file",
  );
});

test('a listener receives only the values, and stopping it doesn’t affect others', () => {
  const { dolva, follow } = connect();
  const first = vi.fn();
  const second = vi.fn();
  const stop = dolva.pty.onData(first);
  dolva.pty.onData(second);
  follow('dolva:pty:data').emit('t1', 'text');
  stop();
  stop();
  follow('dolva:pty:data').emit('t1', 'more');
  expect(first.mock.calls).toEqual([['t1', 'text']]);
  expect(second).toHaveBeenCalledTimes(2);
});

test('methods can’t be replaced', () => {
  const { dolva } = connect();
  expect(() => Object.assign(dolva.fs, { stat: null })).toThrow();
  expect(dolva.fs.pathForFile({})).toBe('');
});

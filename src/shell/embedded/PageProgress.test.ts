import { expect, test, vi } from 'vitest';
import { PageProgress } from './PageProgress';
import type { PageSessions } from './PageSessions';

const ADDRESS = 'http://localhost:4001/';

test('a page that fails before its session reports events is still detected as failed', async () => {
  const answers: Readonly<Record<string, object>> = {
    'Page.getFrameTree': { frameTree: { frame: { url: 'chrome-error://', unreachableUrl: ADDRESS } } },
    'Page.getNavigationHistory': { currentIndex: 0, entries: [{ id: 1, url: ADDRESS, title: '' }] },
  };
  const sessions = {
    target: { targetId: 'page', sessionId: 's' },
    send: async (method: string) => answers[method],
    tell: () => {},
    ask: async () => 'ERR_CONNECTION_REFUSED',
  };
  // The code under test uses only these members.
  const progress = new PageProgress(sessions as unknown as PageSessions, ADDRESS);
  await progress.follow({ method: 'Page.frameStoppedLoading', params: { frameId: 'page' } });
  const failure = { address: ADDRESS, reason: 'ERR_CONNECTION_REFUSED' };
  expect(progress.state).toMatchObject({ loading: false, failure });
});

test('a page that was stopped before it had loaded can be loaded again', async () => {
  const send = vi.fn(async (method: string) =>
    method === 'Page.getNavigationHistory'
      ? { currentIndex: 0, entries: [{ id: 1, url: '', title: '' }] }
      : {},
  );
  const sessions = { target: { targetId: 'page', sessionId: 's' }, send };
  // The code under test uses only these members.
  const progress = new PageProgress(sessions as unknown as PageSessions, ADDRESS);
  await progress.refresh({ loading: false });
  expect(progress.state).toMatchObject({ loading: false, address: ADDRESS });
  await progress.reload();
  expect(send).toHaveBeenLastCalledWith('Page.navigate', { url: ADDRESS });
});

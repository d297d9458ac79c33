import { existsSync, mkdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openPage } from '../handlers/testing/openPage';
import { openAgent } from './testing/openAgent';

test('values from pages are converted before the agent’s services get them', async () => {
  const { agent, home } = openAgent();
  const release = vi.spyOn(agent.services.desktop.apps.leases, 'releaseRunLeases');
  const page = openPage({ agent });

  const folder = await page.request('dolva:workspace:ensure-subagent', home, 'sub_1', 5);
  expect(folder).toBe(join(home, 'sub_1'));
  expect(existsSync(join(home, 'sub_1'))).toBe(true);

  const command = { id: 'doors', title: '', text: 'Count the doors.', files: [] };
  await page.request('dolva:user-commands:save', command);
  await page.request('dolva:user-commands:set-active', 5, ['doors']);
  expect(await page.request('dolva:user-commands:delete', null)).toMatchObject({ active: { 5: ['doors'] } });
  expect(await page.request('dolva:user-commands:set-active', 5, 'doors')).toMatchObject({ active: {} });

  await page.request('dolva:tool:run-ended', '');
  expect(release).not.toHaveBeenCalled();
  await page.request('dolva:tool:run-ended', 'run_1');
  expect(release).toHaveBeenCalledWith('run_1');
});

test('copies of replaced files and notes of tool calls are removed once they are old, also if the app stays open', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const { agent, home } = openAgent();
  agent.start();
  const folders = ['Dolva/replaced', 'settings/tool-calls'].flatMap((name) =>
    ['old', 'new'].map((age) => join(home, name, age)),
  );
  for (const folder of folders) {
    mkdirSync(folder, { recursive: true });
    if (folder.endsWith('old')) utimesSync(folder, 1e9, 1e9);
  }
  vi.advanceTimersByTime(24 * 60 * 60_000);
  await expect.poll(() => folders.map(existsSync)).toEqual([false, true, false, true]);
});

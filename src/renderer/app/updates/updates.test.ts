import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import type { UpdateState } from '../../../shared/records/app';
import { fakeDolva } from '../../dev/fakeDolva';
import { checkForUpdates } from './checkForUpdates';
import { UpdateStore } from './UpdateStore';
import { updateNotice } from './updateNotice';

const state = (phase: UpdateState['phase'], more: Partial<UpdateState> = {}): UpdateState => ({
  phase,
  version: '2.0.0',
  percent: null,
  message: null,
  ...more,
});

test.each([
  [state('available'), 'Downloading 2.0.0', 'Updating', false],
  [state('available', { version: null }), 'Downloading update', 'Updating', false],
  [state('downloading', { percent: 40.6 }), 'Downloading 2.0.0 · 41%', 'Updating 41%', false],
  [state('downloaded', { percent: 100 }), '2.0.0 is ready', 'Update ready', true],
  [
    state('downloading', { percent: 0, autoRestart: true }),
    /^Updating to 2\.0\.0 · 0% · /,
    'Updating 0%',
    false,
  ],
  [
    state('downloaded', { version: null, autoRestart: true }),
    'Restarting into the new version…',
    'Update ready',
    false,
  ],
])('%j is shown as %s', (update, text, shortText, canRestart) => {
  expect(updateNotice(update)).toMatchObject({ text: expect.stringMatching(text), shortText, canRestart });
});

test('a hidden notice appears again when the update is ready, and for another version', () => {
  const keys = [
    state('available'),
    state('downloading', { percent: 7 }),
    state('downloaded'),
    state('available', { version: '2.0.1' }),
  ].map((update) => updateNotice(update)?.key);
  expect(keys[1]).toBe(keys[0]);
  expect(new Set(keys).size).toBe(3);
});

test.each([
  [state('upToDate', { version: null }), 'success', 'Dolva is up to date', undefined],
  [
    state('downloading'),
    undefined,
    'Downloading Dolva 2.0.0…',
    'Restart Dolva when it is ready to install it.',
  ],
  [state('downloaded', { version: null }), 'success', 'The update is ready', undefined],
  [state('error', { message: 'No feed.' }), 'error', 'Could not check for updates.', 'No feed.'],
  [null, 'error', 'Could not check for updates.', undefined],
  [state('idle'), undefined, 'Updates are checked in the installed app only.', undefined],
])('the result %j of a check is shown in one toast', async (answer, type, title, description) => {
  const check = async () => answer ?? Promise.reject(new Error('No core.'));
  vi.stubGlobal('dolva', fakeDolva({ updates: { check } }).api);
  UpdateStore.getState().setHiddenFor('downloading:2.0.0');
  const before = toast.getToasts().length;
  await checkForUpdates();
  const toasts = toast.getToasts();
  expect(toasts).toHaveLength(before + 1);
  const shown = { type: undefined, description: undefined, ...toasts.at(-1) };
  expect(shown).toMatchObject({ type, title, description });
  expect(UpdateStore.getState().hiddenFor).toBe(answer?.phase === 'downloading' ? null : 'downloading:2.0.0');
});

import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { AuthStore } from '../auth/AuthStore';
import { fakeService } from '../backend/fakeService';
import { UiSettingsStore } from '../settings/UiSettingsStore';
import { startPage } from './startPage';

test('a core that answers nothing still leads to the sign-in', async () => {
  const events = new EventTarget();
  vi.stubGlobal('window', events);
  vi.stubGlobal('location', { search: '?intro=0' });
  vi.stubGlobal('matchMedia', () => events);
  vi.stubGlobal('dolva', fakeDolva({ store: { get: () => Promise.reject(new Error('no core')) } }).api);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  fakeService({});

  const stop = startPage();
  await vi.waitFor(() => expect(AuthStore.getState().status).toBe('signed_out'));
  const settingsKey = () =>
    Object.assign(new Event('keydown', { cancelable: true }), { key: ',', ctrlKey: true });
  expect(events.dispatchEvent(settingsKey())).toBe(false);
  expect(UiSettingsStore.getState().settingsOpen).toBe(true);
  stop();
  expect(events.dispatchEvent(settingsKey())).toBe(true);
});

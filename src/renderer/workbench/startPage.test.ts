import { expect, test, vi } from 'vitest';
import { AuthStore } from '../app/auth/AuthStore';
import { fakeService } from '../app/backend/fakeService';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { fakeDolva } from '../dev/fakeDolva';
import { startPage } from './startPage';

test("the sign-in appears even if the core doesn't respond", async () => {
  const events = new EventTarget();
  vi.stubGlobal('window', events);
  vi.stubGlobal('location', { search: '?intro=0' });
  vi.stubGlobal('matchMedia', () => events);
  vi.stubGlobal('HTMLSelectElement', class {});
  vi.stubGlobal('dolva', fakeDolva({ store: { get: () => Promise.reject(new Error('no core')) } }).api);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  fakeService({});

  const stop = startPage();
  await vi.waitFor(() => expect(AuthStore.getState().status).toBe('signed_out'));
  const settingsKey = () =>
    Object.assign(new Event('keydown', { cancelable: true }), { key: ',', ctrlKey: true, altKey: false });
  expect(events.dispatchEvent(settingsKey())).toBe(false);
  expect(UiSettingsStore.getState().dialogs).toEqual([{ kind: 'settings' }]);
  stop();
  expect(events.dispatchEvent(settingsKey())).toBe(true);
});

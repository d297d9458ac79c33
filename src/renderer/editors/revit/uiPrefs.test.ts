import { beforeEach, expect, test, vi } from 'vitest';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';

let core: FakeDolva;
beforeEach(() => {
  core = fakeDolva();
  globalThis.dolva = core.api;
  vi.resetModules();
});

async function layoutWith(stored: Readonly<Record<string, unknown>>) {
  for (const [name, value] of Object.entries(stored)) await dolva.store.set(`ui.revit.${name}`, value);
  const { RevitLayoutStore } = await import('./uiPrefs');
  await RevitLayoutStore.getState().hydrate();
  return RevitLayoutStore;
}

test('stored settings are limited to their range, and invalid ones are replaced by the defaults', async () => {
  const snaps = { off: 'no', kinds: { nearest: false, endpoint: 3 }, angleStep: 15 };
  const layout = await layoutWith({ dockW: 900, propertiesSplit: 'half', ribbonCollapsed: 1, snaps });
  expect(layout.getState()).toMatchObject({
    dockW: 560,
    propertiesSplit: 0.5,
    dockOpen: true,
    ribbonCollapsed: false,
    snaps: { off: false, kinds: { nearest: false }, angleStep: 15 },
  });
});

test('the size of the dock is stored after dragging, if it has changed', async () => {
  const layout = await layoutWith({ dockW: 300 });
  const { setDockW, persist } = layout.getState();
  const before = core.calls.length;
  for (const width of [420, 300]) setDockW(width);
  persist();
  expect(core.calls.slice(before)).toEqual([]);
  setDockW(300.6);
  persist();
  expect(await dolva.store.get('ui.revit.dockW')).toBe(301);
});

test('opening the dock in a narrow window is not stored', async () => {
  const layout = await layoutWith({});
  const { isDockShown } = await import('./uiPrefs');
  const isShown = () => isDockShown(layout.getState());
  layout.getState().setNarrow(true);
  expect(isShown()).toBe(false);
  layout.getState().toggleDock();
  expect(isShown()).toBe(true);
  expect(await dolva.store.get('ui.revit.dockOpen')).toBeNull();
  layout.getState().setNarrow(false);
  layout.getState().toggleDock();
  expect([isShown(), await dolva.store.get('ui.revit.dockOpen')]).toEqual([false, false]);
});

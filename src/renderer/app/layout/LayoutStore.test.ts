import { beforeEach, expect, test, vi } from 'vitest';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { LayoutStore, shownPaneWidth } from './LayoutStore';

let core: FakeDolva;

beforeEach(() => {
  core = fakeDolva();
  globalThis.dolva = core.api;
  vi.stubGlobal('window', { innerWidth: 1000, addEventListener: () => {} });
  LayoutStore.setState({ leftW: 260, rightW: 420, leftOpen: true, rightOpen: true });
});

test('a pane leaves enough space for the documents, but never gets narrower than its minimum', () => {
  const { setLeftW, setRightOpen } = LayoutStore.getState();
  setLeftW(400);
  expect(LayoutStore.getState().leftW).toBe(220);
  setRightOpen(false);
  setLeftW(500);
  expect(LayoutStore.getState().leftW).toBe(420);

  window.innerWidth = 600;
  LayoutStore.setState({ rightOpen: true });
  setLeftW(420);
  expect(LayoutStore.getState().leftW).toBe(200);
});

test('a pane that shrinks in a narrow window regains its width in a wide one', () => {
  LayoutStore.setState({ leftW: 400, rightW: 600 });
  const widths = (windowWidth: number) =>
    (['left', 'right'] as const).map((side) => shownPaneWidth(side, LayoutStore.getState(), windowWidth));
  expect(widths(1000)).toEqual([200, 440]);
  expect(widths(1920)).toEqual([400, 600]);
});

test('stored widths are limited to their bounds, and only changed ones are saved', async () => {
  await dolva.store.set('ui.workbench.leftW', 'wide');
  await dolva.store.set('ui.workbench.rightW', 900);
  await dolva.store.set('ui.workbench.leftOpen', false);
  const { hydrate, persist, setRightW } = LayoutStore.getState();
  await hydrate();
  expect(LayoutStore.getState()).toMatchObject({ leftW: 260, rightW: 640, leftOpen: false, rightOpen: true });

  const written = () => core.calls.filter(({ method }) => method === 'store.set').slice(3);
  persist();
  expect(written()).toEqual([]);
  setRightW(500);
  persist();
  expect(written().map(({ args }) => args)).toEqual([['ui.workbench.rightW', 500]]);
});

import { afterEach, expect, test } from 'vitest';
import { type DocumentTab, EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { fakeDolva } from '../../dev/fakeDolva';
import { ElementScene } from '../elements/ElementScene';
import { boxModel } from '../testing/boxModel';
import { keepModel, takeKeptModel } from './keptModels';
import { LoadedModel } from './LoadedModel';

globalThis.dolva = fakeDolva().api;
const { openTab, closeTab, bump, reset } = EditorTabsStore.getState();
afterEach(reset);

const ended = new Set<string>();

async function open(name: string): Promise<{ tab: DocumentTab; model: LoadedModel }> {
  const tab: DocumentTab = { id: name, title: name, kind: 'model', src: `/${name}.ifc` };
  openTab(tab);
  const prepared = { ...boxModel([]), dispose: () => void ended.add(name) };
  const scene = await ElementScene.build(prepared);
  return { tab, model: new LoadedModel({ status: 'ready', app: 'none', path: '' }, prepared, scene) };
}

test('a model waits for its tab until the file changes, the tab closes or too many wait', async () => {
  const [a, b, c, d, e] = await Promise.all([open('a'), open('b'), open('c'), open('d'), open('e')]);
  for (const { tab, model } of [a, b, c, d, e]) keepModel(tab, model, 0);
  expect([...ended]).toEqual(['a', 'b']);

  expect(takeKeptModel(a.tab)).toBeNull();
  expect(takeKeptModel(c.tab)).toBe(c.model);
  bump('/d.ifc');
  expect(takeKeptModel(d.tab)).toBeNull();
  closeTab('e');
  expect([...ended]).toEqual(['a', 'b', 'd', 'e']);
  // Left with its tab.
  keepModel(e.tab, e.model, 0);
  expect(takeKeptModel(e.tab)).toBeNull();
});

import { Group } from 'three';
import { afterEach, expect, test } from 'vitest';
import { EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { fakeDolva } from '../../dev/fakeDolva';
import { KeptModels } from './KeptModels';

globalThis.dolva = fakeDolva().api;
const { openTab, closeTab, reset } = EditorTabsStore.getState();
afterEach(reset);

test('models are kept until their tab is closed or they use too much memory', () => {
  const kept = new KeptModels();
  const others = new KeptModels();
  const ended: string[] = [];
  const model = (name: string, mib: number) => {
    openTab({ id: name, title: name, kind: 'model', src: `/${name}.ifc` });
    return { root: new Group(), bytes: mib * 1024 * 1024, dispose: () => void ended.push(name) };
  };
  for (const name of ['a', 'b', 'c', 'd']) kept.keep(name, model(name, 100));
  others.keep('large', model('large', 500));
  expect(ended).toEqual(['a', 'b']);

  const c = kept.take('c');
  expect([c?.bytes, kept.take('a'), kept.take('c')]).toEqual([100 * 1024 * 1024, null, null]);
  closeTab('large');
  expect(ended).toEqual(['a', 'b', 'large']);
  // The model is disposed of because its tab is closed.
  if (c) others.keep('large', c);
  expect(ended).toEqual(['a', 'b', 'large', 'c']);

  kept.keep('site', model('site', 900));
  expect(kept.take('site')).toBeNull();
});

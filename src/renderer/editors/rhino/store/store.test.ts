import { expect, test } from 'vitest';
import {
  PATH,
  rhinoCatalog,
  rhinoLayer,
  rhinoLive,
  rhinoObject,
  rhinoPackage,
  rhinoPatch,
} from '../testing/records';
import { createRhinoDocStore } from './createRhinoDocStore';
import { rhinoVisibilityFilter } from './visibility';

const open = () => {
  const store = createRhinoDocStore(PATH);
  const state = () => store.getState();
  state().setPackage(
    rhinoPackage(
      'file',
      ['a', 'b', 'c'].map((id) => rhinoObject(id)),
    ),
  );
  return { store, state };
};

test('a patch replaces changed objects, and removes deleted ones from all collections', () => {
  const { state } = open();
  state().setSelected(['a', 'b']);
  state().hideOptimistically(['a', 'b', 'c']);
  state().applyPatch(
    rhinoPatch({ objects: [rhinoObject('a', { name: 'Wall' }), rhinoObject('b')], removed: ['b'] }),
  );
  expect([...state().objects.keys()]).toEqual(['a', 'c']);
  expect(state().objects.get('a')?.name).toBe('Wall');
  expect([...state().optimisticHidden]).toEqual(['c']);

  state().setSelected(['a']);
  state().setPackage(rhinoPackage('live', [rhinoObject('a')]));
  expect([...state().selected]).toEqual(['a']);
  expect(state().optimisticHidden.size).toBe(0);
});

test('objects that Rhino is still deleting are not selected, even if Rhino reports them as selected', () => {
  const { state } = open();
  state().setSelected(['a', 'b']);
  state().hideOptimistically(['a']);
  expect([...state().selected]).toEqual(['b']);
  state().setSelected(['a', 'c']);
  expect([...state().selected]).toEqual(['c']);
});

test("Rhino's commands are kept when a patch changes the layers", () => {
  const { state } = open();
  state().setPackage({ ...rhinoPackage('live', []), catalog: rhinoCatalog({ commands: ['Loft'] }) });
  state().applyPatch(rhinoPatch({ catalog: rhinoCatalog({ layers: [] }) }));
  expect(state().catalog).toMatchObject({ commands: ['Loft'], layers: [] });
});

test('the source of a document is known only after reading it', () => {
  const store = createRhinoDocStore(PATH);
  store.getState().setLive(rhinoLive());
  expect(store.getState().tier).toBe('loading');
  store.getState().setPackage(rhinoPackage('live', []));
  store.getState().setLive(rhinoLive({ state: 'offline' }));
  expect(store.getState().tier).toBe('file');
});

test('hidden and locked objects are no longer selected, but new ones that Rhino has not described yet are', () => {
  const { state } = open();
  const ids = ['hidden', 'locked', 'off', 'protected', 'below', 'free'];
  state().setPackage(
    rhinoPackage(
      'live',
      ids.map((id) => rhinoObject(id, { layer: id })),
    ),
  );
  state().setSelected([...ids, 'new']);
  state().applyPatch(
    rhinoPatch({
      objects: [rhinoObject('hidden', { hidden: true }), rhinoObject('locked', { locked: true })],
      catalog: rhinoCatalog({
        layers: [
          rhinoLayer('off', { visible: false }),
          rhinoLayer('below', { parent: 'protected' }),
          rhinoLayer('protected', { locked: true }),
        ],
      }),
    }),
  );
  expect([...state().selected]).toEqual(['free', 'new']);
});

test('an object can be hidden by itself, by its layer, or because it has just been deleted', () => {
  const { state } = open();
  const objects = ['own', 'off', 'here', 'shown'].map((id) =>
    rhinoObject(id, { layer: id, hidden: id === 'own' }),
  );
  state().applyPatch(
    rhinoPatch({
      objects: [...objects, rhinoObject('deleted')],
      catalog: rhinoCatalog({ layers: [rhinoLayer('off', { visible: false })] }),
    }),
  );
  state().toggleLocalLayer('here');
  state().hideOptimistically(['deleted']);
  const all = ['own', 'off', 'here', 'deleted', 'shown', 'new'];
  expect(all.filter(rhinoVisibilityFilter(state()))).toEqual(['shown', 'new']);
});

test('a hidden layer hides its sublayers, and local changes apply only to the saved file', () => {
  const { state } = open();
  const layers = [
    rhinoLayer('site', { visible: false }),
    rhinoLayer('trees', { parent: 'site' }),
    rhinoLayer('walls'),
  ];
  const objects = ['trees', 'walls'].map((layer) => rhinoObject(`on ${layer}`, { layer }));
  const shown = () => objects.map(({ id }) => id).filter(rhinoVisibilityFilter(state()));
  state().setPackage({ ...rhinoPackage('file', objects), catalog: rhinoCatalog({ layers }) });
  expect(shown()).toEqual(['on walls']);
  for (const id of ['site', 'walls']) state().toggleLocalLayer(id);
  expect(shown()).toEqual(['on trees']);
  state().setPackage({ ...rhinoPackage('live', objects), catalog: rhinoCatalog({ layers }) });
  expect(shown()).toEqual(['on walls']);
});

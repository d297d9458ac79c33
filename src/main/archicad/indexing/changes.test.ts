import { test } from 'vitest';
import { fieldsOf, recordsOf } from '../../../shared/read';
import { comparedIndex } from '../../modelIndex/testing/comparedIndex';
import { tapirCall } from '../bridge';
import { openHouse } from '../simulated/openHouse';

test('the index is the same as a new one after every change', async () => {
  const { archicad, adapter, file } = await openHouse();
  const { check } = await comparedIndex(adapter, file);
  const { stories } = archicad.house;
  const run = async (command: string, parameters: object) =>
    tapirCall(archicad.port, command, { ...parameters }, 10_000);
  const act = (name: string, fields: object = {}) => archicad.act(name, { ...fields });
  const idOf = (id: string) => {
    const guid = [...archicad.house.elements.values()].find((element) => element.id === id)?.guid;
    return { elementId: { guid } };
  };
  const propertyNamed = async (name: string) => {
    const { properties } = await run('GetAllProperties', {});
    return (properties as readonly Record<string, unknown>[]).find((listed) => listed.propertyName === name);
  };
  const changes: Readonly<Record<string, () => unknown>> = {
    'a wall is moved with its doors': () => act('move', { ids: ['IW-01'], by: [0.2, 0] }),
    'a wall is moved away from its neighbours': () => act('move', { ids: ['AW-01'], by: [0, 3] }),
    'the move is undone': () => act('undo'),
    'a wall gets another id and layer': () => act('change', { ids: ['IW-02'], id: 'IW-99', layerIndex: 2 }),
    'a wall gets another story': () => act('change', { ids: ['IW-03'], floorIndex: 1 }),
    'a door is deleted': () => act('delete', { ids: ['D-03'] }),
    'a door gets another library part': () =>
      act('change', { ids: ['D-02'], details: { libPart: { name: 'Folding Door' } } }),
    'the only door of its type is deleted': () => act('delete', { ids: ['D-02'] }),
    'a wall is deleted': () => act('delete', { ids: ['IW-04'] }),
    'a wall is copied': () => act('draw', { like: ['IW-05'], by: [0, 0.5] }),
    'a room is drawn again': () => {
      const room = [...archicad.house.elements.values()].find(
        ({ type, floorIndex }) => type === 'Zone' && floorIndex === 0,
      );
      act('draw', { like: [room?.guid], by: [0, 0] });
      act('delete', { ids: [room?.guid] });
    },
    'elements are grouped': () =>
      run('CreateGroups', { elementGroups: [{ elements: ['C-01', 'C-02'].map(idOf) }] }),
    'the group is dissolved': () => act('undo'),
    'a layer is renamed': () =>
      act('attribute', { type: 'Layer', name: 'Structure - Walls', rename: 'Walls' }),
    'a composite is renamed': () => {
      const [composite] = archicad.house.attributes.get('Composite') ?? [];
      act('attribute', { type: 'Composite', name: composite?.name, rename: 'Renamed' });
    },
    'a composite gets a thicker skin': () => {
      const composite = archicad.house.attributes.get('Composite')?.[0];
      const [first, ...others] = recordsOf(composite?.fields.compositeSkins);
      const thicker = { compositeSkin: { ...fieldsOf(first?.compositeSkin), thickness: 0.055 } };
      act('attribute', { type: 'Composite', name: composite?.name, compositeSkins: [thicker, ...others] });
    },
    'a beam gets a complex profile': () => {
      const profileId = { guid: archicad.house.attributes.get('Profile')?.[0]?.guid };
      act('change', { ids: ['B-01'], details: { structureType: 'Profile', profileId } });
    },
    'the profile becomes larger': () =>
      act('attribute', { type: 'Profile', name: 'Steel I 200', height: 0.4 }),
    'a material is renamed': () =>
      act('attribute', { type: 'BuildingMaterial', name: 'Brick', rename: 'Clinker' }),
    'a material is created': () =>
      run('CreateBuildingMaterials', { buildingMaterialDataArray: [{ name: 'Straw' }] }),
    'stories are renamed': () =>
      act('stories', { stories: stories.map((story) => ({ ...story, name: `${story.name} (new)` })) }),
    'a story is raised': () =>
      act('stories', {
        stories: stories.map((story) => ({ ...story, level: story.level + (story.index > 0 ? 0.5 : 0) })),
      }),
    'the highest story is deleted': () => act('stories', { stories: stories.slice(0, -1) }),
    'a property is renamed': async () =>
      run('UpdatePropertyDefinitions', {
        propertyDefinitions: [{ ...(await propertyNamed('Fire Rating')), name: 'Fire Class' }],
      }),
    'a design option is created': () => run('CreateDesignOptionSets', { designOptionSets: ['Garage'] }),
    'a new property gets a value': async () => {
      const definition = { name: 'Owner', type: 'string', group: { name: 'Planning' } };
      const { propertyIds } = await run('CreatePropertyDefinitions', {
        propertyDefinitions: [{ propertyDefinition: definition }],
      });
      const [{ propertyId }] = propertyIds as [{ propertyId: object }];
      const value = { ...idOf('AW-01'), propertyId, propertyValue: { value: 'Ada' } };
      await run('SetPropertyValuesOfElements', { elementPropertyValues: [value] });
    },
    'a property is deleted': async () =>
      run('DeletePropertyDefinitions', { propertyIds: [await propertyNamed('Owner')] }),
    // Discards all changes, because none was saved.
    'Archicad is restarted': () => act('restart'),
  };
  for (const [name, change] of Object.entries(changes)) {
    await change();
    await check(name);
  }
});

test('nothing counts as deleted because Archicad refuses a list for a moment', async () => {
  const { archicad, adapter, file } = await openHouse();
  const { check } = await comparedIndex(adapter, file);
  const refusals = [
    { command: 'GetAttributesByType', after: 10 },
    { command: 'GetAllProperties', after: 1 },
    { command: 'GetClassificationSystems' },
  ];
  let name = 'Structure - Walls';
  for (const refusal of refusals) {
    archicad.act('attribute', { type: 'Layer', name, rename: `${name}!` });
    name += '!';
    archicad.act('fail', refusal);
    await check(refusal.command);
  }
});

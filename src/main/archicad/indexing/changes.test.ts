import { test } from 'vitest';
import { comparedIndex } from '../../models/modelIndex/testing/comparedIndex';
import { tapirCall } from '../bridge';
import { openHouse } from '../simulated/openHouse';

test('the index is the same as a new one after every change', { timeout: 120_000 }, async () => {
  const { archicad, connect } = await openHouse();
  const { check } = await comparedIndex(connect);
  const { stories } = archicad.house;
  const run = (command: string, parameters: object) => () =>
    tapirCall(archicad.port, command, { ...parameters }, 10_000);
  const changes: readonly (readonly [string, object | (() => unknown)])[] = [
    ['move', { ids: ['IW-01'], by: [0.2, 0] }],
    ['move', { ids: ['AW-01'], by: [0, 3] }],
    ['undo', {}],
    ['change', { ids: ['IW-02'], id: 'IW-99', layerIndex: 2 }],
    ['change', { ids: ['IW-03'], floorIndex: 1 }],
    ['delete', { ids: ['D-03'] }],
    ['delete', { ids: ['IW-04'] }],
    ['draw', { like: ['IW-05'], by: [0, 0.5] }],
    ['attribute', { type: 'Layer', name: 'Structure - Walls', rename: 'Walls' }],
    ['attribute', { type: 'BuildingMaterial', name: 'Brick', rename: 'Clinker' }],
    ['stories', { stories: stories.map((story) => ({ ...story, name: `${story.name} (new)` })) }],
    [
      'stories',
      { stories: stories.map((story) => ({ ...story, level: story.level + (story.index > 0 ? 0.5 : 0) })) },
    ],
    [
      'a new property',
      run('CreatePropertyDefinitions', {
        propertyDefinitions: [
          { propertyDefinition: { name: 'Owner', type: 'string', group: { name: 'Planning' } } },
        ],
      }),
    ],
    // Discards all changes, because none was saved.
    ['restart', {}],
  ];
  for (const [action, change] of changes) {
    await (typeof change === 'function' ? change() : archicad.act(action, { ...change }));
    await check(`${action} ${JSON.stringify(change)}`);
  }
});

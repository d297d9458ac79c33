import { expect, test } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { readRevitCatalog, readRevitTypes } from './revitReads';

/** Sets the response of Revit for each route. */
function respond(routes: Readonly<Record<string, unknown>>): void {
  const call = async ({ route }: { route: string }) => ({ ok: true as const, port: 1, data: routes[route] });
  globalThis.dolva = fakeDolva({ revit: { call } }).api;
}

test('records without a required field are left out, and invalid optional fields are removed', async () => {
  respond({
    levels: {
      levels: [
        { id: 1, name: 'Level 1', elevation_m: 0, project_elevation_m: 'high' },
        { id: 2, name: 'Level 2' },
        { id: 3, name: 'Level 3', elevation_m: Number.NaN },
      ],
    },
    views: { views: [{ id: 4, name: 'Plan', type: 'FloorPlan', scale: '1:100' }, { name: 'No view' }] },
    types: { types: [{ id: 5, name: 'Round', dims: { width_m: '40 cm', height_m: 0.3 } }] },
  });
  expect(await readRevitCatalog('/house.rvt', ['levels', 'views'])).toEqual({
    levels: [{ id: 1, name: 'Level 1', elevation_m: 0 }],
    views: [{ id: 4, name: 'Plan', type: 'FloorPlan', level_id: null, is_template: false }],
  });
  expect(await readRevitTypes('/house.rvt', {})).toEqual([
    { id: 5, name: 'Round', family: null, category: null, dims: { height_m: 0.3 } },
  ]);
});

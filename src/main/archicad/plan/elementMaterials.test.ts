import { expect, test } from 'vitest';
import { answerAsArchicad, answered, refused } from '../testing/answerAsArchicad';
import { planCommandClient } from './client';
import { readElementMaterials } from './elementMaterials';
import type { PlanRecord } from './elements';

const ATTRIBUTES = {
  materials: [{ guid: 'BRICK', name: 'Brick', cutFill: null, cutFillPen: 1 }],
  composites: [{ guid: 'CAVITY', name: 'Cavity', totalThickness: 0.4, skins: [] }],
};
const MATERIAL = { propertyId: { guid: 'material' } };
const COMPOSITE = { propertyId: { guid: 'composite' } };
const values = (...names: string[]) =>
  names.map((value) => ({ propertyValues: [{ propertyValue: { value } }] }));
const component = (guid: string) => ({ elementComponentId: { guid } });

/** Reads the materials of three walls. */
async function read(properties: readonly object[]) {
  const asked: unknown[] = [];
  const port = await answerAsArchicad((command, parameters) => {
    switch (command) {
      case 'API.GetPropertyIds':
        return answered({ properties });
      case 'API.GetPropertyValuesOfElements':
        return answered({ propertyValuesForElements: values('', 'Cavity', 'Unheard of') });
      case 'API.GetComponentsOfElements':
        return answered({
          componentsOfElements: [
            { elementComponents: [component('a'), component('b')] },
            { error: { code: 1 } },
            { elementComponents: [component('c')] },
          ],
        });
      case 'API.GetPropertyValuesOfElementComponents':
        asked.push((parameters as { elementComponents: unknown }).elementComponents);
        return answered({ propertyValuesForElementComponents: values('Brick', 'Brick') });
    }
    return refused(7);
  });
  const walls = ['1', '2', '3'].map(
    (guid): PlanRecord => ({ guid, type: 'Wall', id: '', story: 0, layer: 0, drawIndex: 0 }),
  );
  const elements = new Map(walls.map((wall) => [wall.guid, wall]));
  const warnings: string[] = [];
  await readElementMaterials(planCommandClient(port), elements, ['1', '2', '3'], ATTRIBUTES, warnings);
  return { built: walls.map(({ material, composite }) => material ?? composite), asked, warnings };
}

test('finds the materials of walls by name', async () => {
  const { built, asked, warnings } = await read([MATERIAL, COMPOSITE]);
  expect(built).toEqual(['BRICK', 'CAVITY', 'BRICK']);
  expect(asked).toEqual([[component('a'), component('c')]]);
  expect(warnings).toEqual([]);
});

test('finds composites even if there is no property for materials', async () => {
  const { built, warnings } = await read([{ error: {} }, COMPOSITE]);
  expect(built).toEqual([undefined, 'CAVITY', undefined]);
  expect(warnings).toEqual(['No building-material property: walls are drawn with a plain cut fill.']);
});

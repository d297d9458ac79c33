import { expect, test } from 'vitest';
import { planOf } from '../../../../plans/testing/planOf';
import type { DrawSettings } from '../../editorTypes';
import { wallTool } from '../../tools/segments/wall';
import { toolSubject } from './toolSubject';

test("the settings of a tool take precedence over Archicad's defaults, which apply again to an emptied field", () => {
  const plan = planOf([]);
  const [material] = plan.materials;
  let settings: DrawSettings = { method: 'chain', values: { height: 2.5 } };
  const details = {
    begThickness: 0.25,
    height: 3,
    flipped: true,
    structureType: 'Basic',
    buildingMaterialId: { guid: material?.guid },
  };
  const setting = (key: string) => {
    const hand = {
      tool: wallTool,
      plan,
      story: 0,
      addonVersion: undefined,
      settings,
      defaults: { layerIndex: 1, details },
    };
    const change = (next: DrawSettings) => {
      settings = next;
    };
    const found = toolSubject({ ...hand, change }).settings.get(key);
    if (!found) throw new Error(`No setting ${key}`);
    return found;
  };
  expect(setting('height')).toMatchObject({ value: 2.5, placeholder: '3000' });
  expect(setting('thickness')).toMatchObject({ value: null, placeholder: '250' });
  void setting('height').commit(null);
  void setting('layerIndex').commit('2');
  expect(settings.values).toEqual({ layerIndex: 2 });
  expect(setting('height').commit(-0.2)).toBe(false);
  expect(setting('bottomOffset').commit(-0.2)).toBe(true);

  expect(setting('structureType')).toMatchObject({ value: 'Basic' });
  expect(setting('structureId').emptyLabel).toBe(`${material?.name} (Archicad default)`);
  void setting('structureType').commit('Composite');
  expect(settings.values.structure).toBe(`composite:${plan.composites[0]?.guid}`);
  expect(setting('structureId').options).toHaveLength(plan.composites.length);
});

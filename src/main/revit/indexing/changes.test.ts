import { test } from 'vitest';
import { comparedIndex } from '../../modelIndex/testing/comparedIndex';
import type { RevitOpener } from '../opening/opener';
import { openRevit } from '../simulated/openRevit';
import { createRevitIndexAdapter } from './indexAdapter';

test('the index is the same as a new one after every change', async () => {
  const open = await openRevit({ platform: 'win32', isPluginEnabled: () => true });
  const { revit, path } = open;
  const opener: Pick<RevitOpener, 'startRevit'> = { startRevit: async () => 'Revit is not installed.' };
  const adapter = createRevitIndexAdapter({ ...open, opener });
  const { check } = await comparedIndex(adapter, path);
  const wallType = revit.revit.document.types.find(({ category }) => category === 'OST_Walls');
  const changes: readonly (readonly [string, Record<string, unknown>])[] = [
    ['move', { ids: ['AW-01'], by: [0, 0.5, 0] }],
    ['delete', { ids: ['D-02'] }],
    ['undo', {}],
    ['set', { ids: ['D-03'], ALL_MODEL_MARK: 'D-33' }],
    ['rename', { ids: ['Kitchen'], to: 'Cooking' }],
    ['rename', { ids: ['Ground Floor'], to: 'Entrance' }],
    ['draw', { kind: 'Wall' }],
    ['delete', { ids: ['IW-03'] }],
    ['type', { type: wallType?.name, to: 'Thin Wall', width_m: 0.1 }],
    ['type', { type: 'Thin Wall', width_m: 0.2 }],
    ['draw', { kind: 'Level', elevation: 9, name: 'Attic' }],
    ['undo', {}],
    ['change-view', { name: 'Ground Floor', scale: 200 }],
    ['move', { ids: ['Upper Floor'], by: [0, 0, 0.3] }],
    ['delete', { ids: ['Upper Floor'] }],
    ['undo', {}],
    ['redo', {}],
    ['save', {}],
    ['restart', {}],
  ];
  for (const [action, fields] of changes) {
    await revit.act(action, fields);
    await check(`${action} ${JSON.stringify(fields)}`);
  }
});

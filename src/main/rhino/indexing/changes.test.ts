import { test } from 'vitest';
import { comparedIndex } from '../../modelIndex/testing/comparedIndex';
import { openRhino } from '../simulated/openRhino';
import { createRhinoIndexAdapter } from './indexAdapter';

test('the index is the same as a new one after every change', async () => {
  const { path, rhino, bridge, models } = await openRhino();
  const adapter = createRhinoIndexAdapter({ bridge, models });
  const { check } = await comparedIndex(adapter, path);
  const changes: readonly (readonly [string, Record<string, unknown>])[] = [
    ['move', { ids: ['C-01'], by: [1, 0] }],
    ['delete', { ids: ['C-02'] }],
    ['undo', {}],
    ['set', { ids: ['C-01'], name: 'Post' }],
    ['layer', { name: 'Ground Floor::Structure', visible: false }],
    ['layer', { name: 'Ground Floor::Structure', color: [255, 0, 0] }],
    ['layer', { name: 'Ground Floor', rename: 'Entrance' }],
    ['run', { op: 'rh.layer.create', name: 'Site' }],
    ['run', { op: 'rh.usertext', ids: [rhino.idOf('C-01')], set: { Width: '36,5' } }],
    ['block', { name: rhino.document.state.blocks[0]?.name, scale: 2 }],
    ['run', { op: 'rh.block.rename', id: rhino.document.state.blocks[0]?.id, name: 'Renamed' }],
    ['draw', { layer: 'Site' }],
    ['run', { op: 'rh.namedview.save', name: 'Entrance' }],
    ['run', { op: 'rh.namedview.rename', name: 'Garden', index: 0 }],
    ['run', { op: 'rh.material.create', name: 'Oak' }],
    ['run', { op: 'rh.group', ids: [rhino.idOf('C-01'), rhino.idOf('C-02')] }],
    ['undo', {}],
    ['undo', {}],
    ['undo', {}],
    ['undo', {}],
    ['undo', {}],
    ['undo', {}],
    ['undo', {}],
    ['redo', {}],
    ['units', { name: 'Centimeters', scale: 0.01, isScaled: false }],
    ['save', {}],
    ['restart', {}],
    ['close', {}],
  ];
  for (const [action, fields] of changes) {
    await rhino.act(action, fields);
    await check(`${action} ${JSON.stringify(fields)}`);
  }
});

import { expect, test } from 'vitest';
import { NO_UNDO } from '../../../../shared/cad/archicad/operations';
import { fakeDolva } from '../../../dev/fakeDolva';
import type { CommandContext } from '../editorTypes';
import { actionOf, commandState } from './availability';
import { COMMANDS, type CommandId, commandOf } from './table';

globalThis.dolva = fakeDolva().api;

const IDLE: CommandContext = {
  ready: true,
  selection: 1,
  agentBusy: false,
  live: true,
  command: false,
  view: 'plan',
  undo: NO_UNDO,
  repeat: null,
  writeBlock: null,
  drawRefusal: () => null,
};

const offline = { live: false, writeBlock: 'Archicad is closed' };
const undo = { ...NO_UNDO, canUndo: true, undoLabel: 'Drag 3 elements' };

test.each<[id: CommandId, context: Partial<CommandContext>, title: string, disabled?: 'disabled']>([
  ['edit.drag', {}, 'Drag (Ctrl+D)'],
  ['edit.drag', { ready: false }, 'Drag: the project is still loading', 'disabled'],
  [
    'edit.drag',
    { command: true, agentBusy: true },
    'Drag: finish the running command first (Esc cancels it)',
    'disabled',
  ],
  [
    'edit.drag',
    { agentBusy: true, ...offline },
    'Drag: Dolva is working in this project; wait for the run to finish',
    'disabled',
  ],
  ['edit.drag', offline, 'Drag: needs the project open in Archicad', 'disabled'],
  ['edit.drag', { writeBlock: 'update the plugin' }, 'Drag: update the plugin', 'disabled'],
  ['edit.drag', { selection: 0 }, 'Drag: select something first', 'disabled'],
  ['file.save', { writeBlock: 'update the plugin', selection: 0 }, 'Save (Ctrl+S)'],
  ['file.save', offline, 'Save: needs the project open in Archicad', 'disabled'],
  [
    'design.trim',
    { view: 'worksheet' },
    'Trim Elements to Roof/Shell: not available in this view',
    'disabled',
  ],
  [
    'document.showAllLayers',
    { selection: 0 },
    "Shows every layer in this tab. Archicad's own layer settings are not changed.",
  ],

  ['nav.newFolder', { ready: false }, 'New Folder…: the Archicad plugin has no command for this', 'disabled'],
  ['view.guideLines', { ready: false }, 'Guide Lines: coming soon', 'disabled'],

  ['edit.undo', {}, 'Undo: nothing to undo', 'disabled'],
  ['edit.undo', { undo, selection: 0 }, 'Undo Drag (Ctrl+Z)'],
  [
    'edit.undo',
    { undo: { ...undo, undoChanged: true } },
    'Undo Drag: these elements changed in Archicad since; Dolva asks first',
  ],
  [
    'edit.undo',
    { undo: { ...undo, undoChanged: true, undoBlocked: true } },
    "Undo Drag: Dolva cannot undo this step; Archicad's own Undo (Ctrl+Z in Archicad) can",
  ],
  ['edit.repeat', { repeat: 'Drag', selection: 0 }, 'Repeat Drag: select something first', 'disabled'],
  ['edit.repeat', {}, 'Repeat: drag, rotate, mirror or multiply something first', 'disabled'],
  ['edit.repeat', { repeat: 'Drag a Copy' }, 'Repeat Drag a Copy'],
])('%s with %j: %s', (id, context, title, disabled) => {
  expect(commandState(commandOf(id), { ...IDLE, ...context })).toEqual({
    title,
    disabled: disabled !== undefined,
  });
});

test('all IDs and shortcuts of commands are unique', () => {
  const taken = COMMANDS.flatMap(({ id, keys = [] }) => [id, ...keys]);
  expect(taken.filter((name, at) => taken.indexOf(name) !== at)).toEqual([]);
});

test('a command that is not available yet does not start a tool with a similar name', () => {
  expect(actionOf({ id: 'tool.line', label: 'Line' })).toBeDefined();
  expect(actionOf({ id: 'document.line', label: 'Line' })).toBeUndefined();
});

import type { RhinoCommandContext } from '../editorTypes';
import {
  changeObjects,
  copyObjects,
  extrudeCurves,
  moveObjects,
  rhinoMirrorCommand,
  rhinoRotateCommand,
  rhinoScaleCommand,
} from './changing';
import {
  drawArc,
  drawCircle,
  drawLine,
  drawPoint,
  drawPolyline,
  drawRectangle,
  drawSphere,
  type RhinoCommand,
  rhinoBoxCommand,
  rhinoCurveCommand,
  rhinoCylinderConeCommand,
} from './drawing';

const simply =
  (act: (context: RhinoCommandContext) => unknown): RhinoCommand =>
  async (context) => {
    await act(context);
  };

/** The viewer's own commands, by their names in lower case. Rhino carries out all others. */
export const rhinoCommandTable: ReadonlyMap<string, RhinoCommand> = new Map([
  ['point', drawPoint],
  ['line', drawLine],
  ['polyline', drawPolyline],
  ['curve', rhinoCurveCommand],
  ['circle', drawCircle],
  ['arc', drawArc],
  ['rectangle', drawRectangle],
  ['box', rhinoBoxCommand],
  ['sphere', drawSphere],
  ['cylinder', rhinoCylinderConeCommand('cylinder')],
  ['cone', rhinoCylinderConeCommand('cone')],
  ['extrudecrv', extrudeCurves],
  ['move', moveObjects],
  ['copy', copyObjects],
  ['rotate', rhinoRotateCommand],
  ['scale', rhinoScaleCommand],
  ['mirror', rhinoMirrorCommand],
  ['delete', changeObjects('Delete', (ids) => ({ op: 'rh.delete', ids }))],
  ['hide', changeObjects('Hide', (ids) => ({ op: 'rh.visibility', ids, hidden: true }))],
  ['lock', changeObjects('Lock', (ids) => ({ op: 'rh.visibility', ids, locked: true }))],
  ['group', changeObjects('Group', (ids) => ({ op: 'rh.group', ids }))],
  ['ungroup', changeObjects('Ungroup', (ids) => ({ op: 'rh.ungroup', ids }))],
  ['undo', simply((context) => context.undo())],
  ['redo', simply((context) => context.redo())],
  ['save', simply((context) => context.save())],
  ['zoom', simply((context) => context.zoomExtents())],
  ['zoomselected', simply((context) => context.zoomSelected())],
  ['selall', simply((context) => context.selectAll())],
  ['selnone', simply((context) => context.select([]))],
]);

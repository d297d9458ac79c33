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

/** Commands that ask for a point before they change anything, keyed by their lower-case names. */
const POINT_COMMANDS = {
  point: drawPoint,
  line: drawLine,
  polyline: drawPolyline,
  curve: rhinoCurveCommand,
  circle: drawCircle,
  arc: drawArc,
  rectangle: drawRectangle,
  box: rhinoBoxCommand,
  sphere: drawSphere,
  cylinder: rhinoCylinderConeCommand('cylinder'),
  cone: rhinoCylinderConeCommand('cone'),
  extrudecrv: extrudeCurves,
  move: moveObjects,
  copy: copyObjects,
  rotate: rhinoRotateCommand,
  scale: rhinoScaleCommand,
  mirror: rhinoMirrorCommand,
} satisfies Readonly<Record<Lowercase<string>, RhinoCommand>>;

/** The viewer's own commands. Rhino runs all others. */
const COMMANDS = {
  ...POINT_COMMANDS,
  delete: changeObjects('Delete', (ids) => ({ op: 'rh.delete', ids })),
  hide: changeObjects('Hide', (ids) => ({ op: 'rh.visibility', ids, hidden: true })),
  lock: changeObjects('Lock', (ids) => ({ op: 'rh.visibility', ids, locked: true })),
  group: changeObjects('Group', (ids) => ({ op: 'rh.group', ids })),
  ungroup: changeObjects('Ungroup', (ids) => ({ op: 'rh.ungroup', ids })),
  undo: (context) => context.undo(),
  redo: (context) => context.redo(),
  save: (context) => context.save(),
  zoom: (context) => context.zoomExtents(),
  zoomselected: (context) => context.zoomSelected(),
  selall: (context) => context.selectAll(),
  selnone: (context) => context.select([]),
} satisfies Readonly<Record<Lowercase<string>, RhinoCommand>>;

/** Command names as used by buttons. */
export type RhinoCommandName = Capitalize<keyof typeof COMMANDS>;

/**
 * Whether a space after the text starts a command, as in Rhino. After other names, more words may follow:
 * "delete the old tree" is probably meant for the agent.
 */
export const startsWithSpace = (text: string): boolean => Object.hasOwn(POINT_COMMANDS, text.toLowerCase());

export const rhinoCommandTable: ReadonlyMap<string, RhinoCommand> = new Map(Object.entries(COMMANDS));

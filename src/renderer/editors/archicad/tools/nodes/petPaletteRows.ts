import { toast } from 'sonner';
import { archicadPluginSupports } from '../../../../../shared/cad/archicad/plugin';
import type { PlanElement } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import type { PlanPointer } from '../../../../plans/planTypes';
import { canvasScale } from '../../../../plans/tools/canvasScale';
import { shownElements } from '../../canvas/selectionHandles';
import type { ArchicadEditor, ArchicadToolSpec, EditHit, PetPaletteState } from '../../editorTypes';
import { elementContours, segmentArcAngle } from '../../geometry/contours';
import { activeView, isWorksheetView } from '../../store/readers';
import { dragTool } from '../drag';
import { startAt } from '../modify/heldSelection';
import { mirrorTool } from '../modify/mirror';
import { rotateTool } from '../modify/rotate';
import { offsetTool } from '../reshape/offset';
import { deleteEdge } from './areaEdits';
import { type DimensionAction, dimensionEditTool } from './dimensionTool';
import { type NodeAction, nodeTool } from './nodeTool';
import { polygonTool } from './polygonTool';

/**
 * Determines the commands of the pet palette, which opens when the user clicks a node, edge or end of a
 * selected element.
 */

type Rows = PetPaletteState['spec'];

const FLAT_TYPES = [
  'Line',
  'Arc',
  'Circle',
  'PolyLine',
  'Spline',
  'Hatch',
  'Text',
  'Label',
  'Hotspot',
  'Dimension',
  'LevelDimension',
  'RadialDimension',
  'AngleDimension',
];
const AREA_TYPES = ['Slab', 'Hatch', 'Roof', 'Zone'];

export function petPaletteRows(
  feature: EditHit,
  element: PlanElement,
  { isWorksheet, hasZones }: { readonly isWorksheet: boolean; readonly hasZones: boolean },
): Rows {
  const { type } = element;
  const elevates = !isWorksheet && !FLAT_TYPES.includes(type);
  const elevate = elevates ? ['edit.elevate'] : [];
  const common = ['edit.drag', 'edit.rotate', 'edit.mirror', ...elevate, 'edit.multiply'];
  const isArea = AREA_TYPES.includes(type);
  const isFixed = type === 'Mesh' || (type === 'Zone' && !hasZones);
  const plain: Rows = { rows: [common], armed: 'edit.drag' };
  const withRow = (armed: string, ...more: readonly string[]): Rows => ({
    rows: [[armed, ...more], common],
    armed,
  });
  switch (feature.kind) {
    case 'vertex':
      if (isFixed) return plain;
      return withRow(
        'pet.moveNode',
        ...(isArea ? ['pet.filletNode', 'pet.filletAll', ...polygonRows(feature)] : []),
      );
    case 'edge':
      if (isFixed) return plain;
      return withRow(
        'pet.insertNode',
        'pet.curveEdge',
        'pet.tangentEdge',
        ...(isArea ? edgeRows(feature, element) : []),
      );
    case 'end':
      if (type === 'Wall') return withRow('pet.moveEnd');
      return { rows: [[...common, 'pet.moveEnd']], armed: 'pet.moveEnd' };
    case 'body':
      if (type === 'Wall') return withRow('pet.insertNode', 'pet.curveEdge', 'pet.tangentEdge');
      return type === 'Line' ? withRow('pet.insertNode') : plain;
    case 'hotspot':
      return type === 'Wall' ? withRow('pet.moveEnd') : plain;
    case 'dimLine':
      return { rows: [['pet.dimInsert', 'pet.dimAlign', 'pet.dimWitness'], common], armed: 'edit.drag' };
  }
}

/**
 * Returns the commands that add a polygon to an area or subtract one. They only work on the outer contour, so
 * there are none for holes.
 */
const polygonRows = ({ contour }: { readonly contour: number }): readonly string[] =>
  contour === 0 ? ['pet.addPolygon', 'pet.subtractPolygon'] : [];

/**
 * Returns the commands for an edge. Moving or deleting an edge requires straight neighbours, which then meet
 * at another point.
 */
function edgeRows(
  { contour, index }: Extract<EditHit, { kind: 'edge' }>,
  element: PlanElement,
): readonly string[] {
  const { pts = [], arcs = [] } = elementContours(element)[contour] ?? {};
  const isStraight = (edge: number) => segmentArcAngle(arcs, (edge + pts.length) % pts.length) === 0;
  const isBetweenStraight = isStraight(index - 1) && isStraight(index + 1);
  return [
    ...(isBetweenStraight && isStraight(index) ? ['pet.offsetEdge'] : []),
    'pet.offsetAll',
    ...(isBetweenStraight && pts.length >= 4 ? ['pet.deleteEdge'] : []),
    ...polygonRows({ contour }),
  ];
}

/**
 * Opens the palette after a click or at the start of a drag, and starts its default command. Returns whether a
 * tool is active afterwards.
 */
export function openPetPalette(
  editor: ArchicadEditor,
  feature: EditHit,
  seed: PlanPointer,
  by: 'click' | 'drag',
): boolean {
  const state = editor.store.getState();
  const element = shownElements(state).get(feature.id);
  if (!element) return false;
  const spec = petPaletteRows(feature, element, {
    isWorksheet: isWorksheetView(activeView(state)),
    hasZones: archicadPluginSupports(state.live?.addon?.version, 'zoneRoofGeometry'),
  });
  run(editor, { feature, seed, spec, active: null }, spec.armed ?? 'edit.drag', by === 'click');
  return editor.store.getState().modifyTool !== null;
}

export function choosePetRow(editor: ArchicadEditor, row: string): void {
  const { petPalette } = editor.store.getState();
  if (petPalette) run(editor, petPalette, row);
}

/** Starts the next command of the palette, or the previous one. Returns whether a palette is open. */
export function nextPetRow(editor: ArchicadEditor, isBack: boolean): boolean {
  const { petPalette, toolUi } = editor.store.getState();
  if (!petPalette) return false;
  // The palette is hidden while the user draws a polygon.
  if (toolUi?.phase === 'corner') return true;
  const rows = petPalette.spec.rows.flat();
  const next = rows.at((rows.indexOf(petPalette.active ?? '') + (isBack ? -1 : 1)) % rows.length);
  if (next !== undefined) run(editor, petPalette, next);
  return true;
}

const GENERAL_TOOLS = {
  'edit.drag': () => dragTool(),
  'edit.rotate': () => rotateTool(),
  'edit.mirror': () => mirrorTool(),
} as const;

const DIMENSION_ACTIONS: readonly DimensionAction[] = ['dimInsert', 'dimAlign', 'dimWitness'];

const NODE_ACTIONS: readonly NodeAction[] = [
  'moveNode',
  'insertNode',
  'curveEdge',
  'tangentEdge',
  'offsetAll',
  'moveEnd',
];

/** Distance in px from the click that opened the palette within which further clicks are ignored. */
const REPEATED_CLICK_PX = 6;

/**
 * Returns a tool that ignores further presses at the position of `click`. A user who clicks an element once too
 * often doesn't know that a tool is running.
 */
function withoutRepeatedClicks(
  { canvas }: ArchicadEditor,
  tool: ArchicadToolSpec,
  click: PlanPointer,
): ArchicadToolSpec {
  // Some tools receive the click itself as their first point.
  const isRepeated = ({ plan }: PlanPointer) =>
    plan !== click.plan && pointDistance(plan, click.plan) * canvasScale(canvas()) < REPEATED_CLICK_PX;
  return {
    ...tool,
    create(context, spec) {
      const made = tool.create(context, spec);
      return {
        ...made,
        down(pointer) {
          if (!isRepeated(pointer)) made.down(pointer);
        },
      };
    },
  };
}

/** `isDefault`: whether the command was not chosen, but runs because the palette was opened with a click. */
function run(editor: ArchicadEditor, palette: PetPaletteState, row: string, isDefault = false): void {
  const { store, tools } = editor;
  const { feature, seed } = palette;
  const guarded = (tool: ArchicadToolSpec) => (isDefault ? withoutRepeatedClicks(editor, tool, seed) : tool);
  const name = row.slice(row.indexOf('.') + 1);
  const action = row.startsWith('pet.') ? NODE_ACTIONS.find((known) => known === name) : undefined;
  const ofDimension = DIMENSION_ACTIONS.find((known) => known === name);
  if (action) tools.start(guarded(nodeTool(action, feature)));
  else if (ofDimension && feature.kind === 'dimLine') tools.start(dimensionEditTool(ofDimension, feature));
  else if (row === 'edit.drag' || row === 'edit.rotate' || row === 'edit.mirror') {
    startAt(editor, guarded(GENERAL_TOOLS[row]()), seed);
  } else if (row === 'pet.offsetEdge' && feature.kind === 'edge') {
    tools.start(offsetTool({ contour: feature.contour, edge: feature.index }));
  } else if (row === 'pet.addPolygon' || row === 'pet.subtractPolygon') {
    tools.start(polygonTool(feature.id, row === 'pet.subtractPolygon'));
  } else {
    tools.stop('cancel');
    runAtOnce(editor, palette, row);
  }
  // Starting a tool ends the previous one, which also closes the palette, so it is set again.
  const isRunning = store.getState().modifyTool !== null;
  store.getState().setPetPalette(isRunning ? { ...palette, active: row } : null);
}

function runAtOnce(editor: ArchicadEditor, { feature, seed }: PetPaletteState, row: string): void {
  const { openDialog } = editor.store.getState();
  if (row === 'pet.deleteEdge' && feature.kind === 'edge') {
    void deleteEdge(editor, feature).then((refusal) => refusal && toast.message(refusal));
  } else if ((row === 'pet.filletNode' || row === 'pet.filletAll') && feature.kind === 'vertex') {
    const node = { id: feature.id, at: feature.at, all: row === 'pet.filletAll' };
    openDialog({ id: 'fillet', node });
  } else if (row === 'edit.elevate') openDialog({ id: 'elevate' });
  else if (row === 'edit.multiply') openDialog({ id: 'multiply', seed });
}

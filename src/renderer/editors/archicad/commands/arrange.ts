import { toast } from 'sonner';
import { namedGuidOf } from '../../../../shared/cad/archicad/guids';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import type { PlanElement } from '../../../../shared/cad/plan';
import { type Bounds2, joinBounds } from '../../../../shared/geometry/bounds';
import { recordsInPlace } from '../../../../shared/read';
import { countLabel } from '../../../kit/text/text';
import { elementRefs, readArchicad } from '../archicadReads';
import type { ArchicadEditor } from '../editorTypes';
import { modifyLabel } from '../edits/labels';
import { dropOwnedIds, flipOpeningSide, REFERENCE_LINE_OPTIONS } from '../geometry/openings';
import { centreOf, elementBounds } from '../geometry/outlines';
import { roundCoord } from '../geometry/points';
import { activeDatabaseId, activePlan } from '../store/readers';
import { selectedElements } from './elementActions';
import { CHANGES, commandList } from './kit';

/** The operations to run, or a message that says why there is nothing to do. */
export type Arrangement = { readonly ops: readonly ArchicadOp[]; readonly label: string } | string;

/** Distance in metres below which an element counts as aligned. */
const MIN_MOVE = 1e-6;

interface Placed {
  readonly ids: readonly string[];
  readonly bounds: Bounds2;
}

/** Elements that Archicad moves together, such as a group. Doors and windows are left out if their wall moves. */
export type MovablePiece = readonly PlanElement[];

const placedOf = (pieces: readonly MovablePiece[]): readonly Placed[] =>
  pieces.flatMap((piece) => {
    const [first, ...others] = piece.flatMap((element) => elementBounds(element) ?? []);
    return first ? [{ ids: idsOf(piece), bounds: others.reduce(joinBounds, first) }] : [];
  });

const countOf = (placed: readonly Placed[]) => placed.flatMap(({ ids }) => ids).length;

function moves(
  placed: readonly Placed[],
  label: string,
  wayOf: (bounds: Bounds2, at: number) => { readonly dx?: number; readonly dy?: number },
): Arrangement {
  const ops = placed.flatMap(({ ids, bounds }, at): ArchicadOp[] => {
    const { dx = 0, dy = 0 } = wayOf(bounds, at);
    const isThere = Math.abs(dx) <= MIN_MOVE && Math.abs(dy) <= MIN_MOVE;
    return isThere ? [] : [{ op: 'ac.move', ids, by: [roundCoord(dx), roundCoord(dy), 0] }];
  });
  return ops.length > 0 ? { ops, label } : `${label}: the selection is already in line.`;
}

const SIDES = {
  left: (all: Bounds2, { minX }: Bounds2) => ({ dx: all.minX - minX }),
  right: (all: Bounds2, { maxX }: Bounds2) => ({ dx: all.maxX - maxX }),
  top: (all: Bounds2, { maxY }: Bounds2) => ({ dy: all.maxY - maxY }),
  bottom: (all: Bounds2, { minY }: Bounds2) => ({ dy: all.minY - minY }),
  centerH: (all: Bounds2, own: Bounds2) => ({ dx: centreOf(all).x - centreOf(own).x }),
  centerV: (all: Bounds2, own: Bounds2) => ({ dy: centreOf(all).y - centreOf(own).y }),
};

export function align(side: keyof typeof SIDES, pieces: readonly MovablePiece[]): Arrangement {
  const placed = placedOf(pieces);
  if (placed.length < 2) return 'Align: select two or more elements.';
  const all = placed.map(({ bounds }) => bounds).reduce(joinBounds);
  return moves(placed, `Align ${countOf(placed)} elements`, (bounds) => SIDES[side](all, bounds));
}

/** Distributes pieces so that their centres are evenly spaced. The two outer pieces stay in place. */
export function distribute(axis: 'x' | 'y', pieces: readonly MovablePiece[]): Arrangement {
  const centre = (bounds: Bounds2) => centreOf(bounds)[axis];
  const placed = placedOf(pieces).toSorted((a, b) => centre(a.bounds) - centre(b.bounds));
  const first = placed[0];
  const last = placed.at(-1);
  if (!first || !last || placed.length < 3) return 'Distribute: select three or more elements.';
  const start = centre(first.bounds);
  const step = (centre(last.bounds) - start) / (placed.length - 1);
  return moves(placed, `Distribute ${countOf(placed)} elements`, (bounds, at) => {
    const offset = start + step * at - centre(bounds);
    return axis === 'x' ? { dx: offset } : { dy: offset };
  });
}

const idsOf = (elements: readonly PlanElement[]) => elements.map(({ guid }) => guid);

export function flipWalls(elements: readonly PlanElement[]): Arrangement {
  const walls = elements.filter(({ wall }) => wall);
  if (walls.length === 0) return 'Select walls first.';
  const ops = [true, false].flatMap((flipped): ArchicadOp[] => {
    const ids = idsOf(walls.filter(({ wall }) => (wall?.flipped ?? false) !== flipped));
    return ids.length > 0 ? [{ op: 'ac.modify', elementType: 'Wall', ids, fields: { flipped } }] : [];
  });
  return { ops, label: walls.length === 1 ? 'Flip a wall' : `Flip ${countLabel(walls.length, 'wall')}` };
}

function moveReferenceLine(referenceLineLocation: string, elements: readonly PlanElement[]): Arrangement {
  const ids = idsOf(elements.filter(({ wall }) => wall));
  if (ids.length === 0) return 'Select walls first.';
  const fields = { referenceLineLocation };
  return { ops: [{ op: 'ac.modify', elementType: 'Wall', ids, fields }], label: modifyLabel('Wall') };
}

export function flipOpenings(elements: readonly PlanElement[]): Arrangement {
  const groupsByKey = new Map<
    string,
    { elementType: string; ids: string[]; fields: Record<string, boolean> }
  >();
  for (const { guid, type, opening } of elements) {
    if (!opening || (type !== 'Door' && type !== 'Window')) continue;
    const { oSide, reflected } = flipOpeningSide(opening);
    const key = `${type} ${oSide} ${reflected}`;
    const group = groupsByKey.get(key) ?? { elementType: type, ids: [], fields: { oSide, reflected } };
    group.ids.push(guid);
    groupsByKey.set(key, group);
  }
  const groups = [...groupsByKey.values()];
  const [type, ...others] = new Set(groups.map(({ elementType }) => elementType));
  if (type === undefined) return 'Select doors or windows first.';
  return {
    ops: groups.map((group) => ({ op: 'ac.modify', ...group })),
    label: others.length === 0 ? modifyLabel(type) : 'Change Doors and Windows',
  };
}

const arranges = (arrange: (elements: readonly PlanElement[]) => Arrangement) => ({
  ...CHANGES,
  run: (editor: ArchicadEditor) => runArrangement(editor, arrange(selectedElements(editor))),
});

function runArrangement(
  { edits }: ArchicadEditor,
  arrangement: Arrangement,
  ...seen: [databaseId?: string | null, revision?: string | null]
): void {
  if (typeof arrangement === 'string') {
    toast.message(arrangement);
    return;
  }
  const { ops, label } = arrangement;
  const ids = new Set(ops.flatMap((op) => ('ids' in op ? op.ids : [])));
  void edits.runEdit({ op: 'batch', specs: ops, label }, [...ids], ...seen);
}

const arrangesPieces = (name: string, arrange: (pieces: readonly MovablePiece[]) => Arrangement) => ({
  ...CHANGES,
  async run(editor: ArchicadEditor) {
    const state = editor.store.getState();
    const plan = activePlan(state);
    const acting = new Set(plan ? dropOwnedIds(plan, state.selected) : []);
    const elements = selectedElements(editor).filter(({ guid }) => acting.has(guid));
    const pieces = await readMovablePieces(state.src, elements);
    if (!pieces) {
      toast.error(
        `${name}: Archicad did not say which elements are grouped, so nothing was moved. Try again.`,
      );
      return;
    }
    // The project may have changed while Archicad was asked, so the edit refers to what the user saw.
    runArrangement(editor, arrange(pieces), activeDatabaseId(state), state.live?.revision ?? null);
  },
});

/** Returns the elements with those of the same group together, or null if Archicad doesn't respond. */
async function readMovablePieces(
  src: string,
  elements: readonly PlanElement[],
): Promise<readonly MovablePiece[] | null> {
  const single = elements.map((element) => [element]);
  if (elements.length < 2) return single;
  const mode = await readArchicad(src, 'GetSuspendGroupsMode');
  if (mode?.suspendGroups === true) return single;
  const answer =
    mode && (await readArchicad(src, 'GetGroupsOfElements', { elements: elementRefs(idsOf(elements)) }));
  if (!answer) return null;
  const groups = recordsInPlace(answer.groupGuids);
  const pieces = new Map<string, PlanElement[]>();
  elements.forEach((element, at) => {
    const key = namedGuidOf(groups[at]?.groupId) ?? element.guid;
    pieces.set(key, [...(pieces.get(key) ?? []), element]);
  });
  return [...pieces.values()];
}

const aligns = (side: keyof typeof SIDES) => arrangesPieces('Align', (pieces) => align(side, pieces));
const distributes = (axis: 'x' | 'y') => arrangesPieces('Distribute', (pieces) => distribute(axis, pieces));

export const arrangeCommands = commandList([
  { id: 'edit.align.left', label: 'Left', ...aligns('left') },
  { id: 'edit.align.right', label: 'Right', ...aligns('right') },
  { id: 'edit.align.top', label: 'Top', ...aligns('top') },
  { id: 'edit.align.bottom', label: 'Bottom', ...aligns('bottom') },
  { id: 'edit.align.centerH', label: 'Center Horizontally', ...aligns('centerH') },
  { id: 'edit.align.centerV', label: 'Center Vertically', ...aligns('centerV') },
  { id: 'edit.distribute.h', label: 'Horizontally', ...distributes('x') },
  { id: 'edit.distribute.v', label: 'Vertically', ...distributes('y') },
  { id: 'edit.refLine.flip', label: 'Flip Wall', ...arranges(flipWalls) },
  ...REFERENCE_LINE_OPTIONS.map(({ value, label }) => ({
    id: `edit.refLine.${value}` as const,
    label: `Reference Line: ${label}`,
    ...arranges((elements) => moveReferenceLine(value, elements)),
  })),
  { id: 'edit.opening.flip', label: 'Flip', ...arranges(flipOpenings) },
]);

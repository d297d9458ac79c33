import type { PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import type { ArchicadEditor, ArchicadEditorState, EditHit } from '../../editorTypes';
import { removeEdgeAt } from '../../geometry/edges';
import { type Fillet, filletNodes } from '../../geometry/filletNodes';
import { roundPoint } from '../../geometry/points';
import { contourRing, distanceToRing } from '../../geometry/ringChecks';
import { SAME_NODE } from './contourEdits';
import {
  contoursOf,
  hasOutline,
  outlineWithoutHole,
  readElementGeometry,
  reshapeContour,
  reshapeSpec,
} from './elementOutline';

/**
 * The functions in this file change areas without another click. Each returns the reason if the change is
 * refused.
 */

type Editor = Pick<ArchicadEditor, 'src' | 'edits'>;
type Refusal = Promise<string | null>;

const UNREAD = 'The geometry of this element could not be read from Archicad.';

export async function deleteEdge({ src, edits }: Editor, hit: Extract<EditHit, { kind: 'edge' }>): Refusal {
  const geometry = await readElementGeometry(src, hit.id);
  const contour = geometry && hasOutline(geometry.type) && contoursOf(geometry)[hit.contour];
  if (!geometry || !contour) return UNREAD;
  const { pts, arcs } = contour;
  const isHere = (point: PlanPoint, at: number) => {
    const next = pts[(at + 1) % pts.length];
    return (
      pointDistance(point, hit.a) <= SAME_NODE &&
      next !== undefined &&
      pointDistance(next, hit.b) <= SAME_NODE
    );
  };
  const edge = pts.findIndex(isHere);
  const without = edge < 0 ? null : removeEdgeAt(pts, arcs, edge);
  if (!without) return 'This edge cannot be removed: its neighbours do not meet.';
  const changed = { ...without, pts: without.pts.map(roundPoint) };
  const edit = reshapeContour(geometry, hit.contour, changed, 'Delete an edge');
  if (typeof edit === 'string') return edit;
  void edits.runEdit(edit, [hit.id]);
  return null;
}

/** A node of an area, or all nodes of the same contour. */
export interface FilletedNode {
  /** Id of the area. */
  readonly id: string;
  readonly at: PlanPoint;
  readonly all: boolean;
}

export async function filletNode(
  { src, edits }: Editor,
  { id, at, all }: FilletedNode,
  fillet: Fillet,
): Refusal {
  const geometry = await readElementGeometry(src, id);
  if (!geometry || !hasOutline(geometry.type)) return UNREAD;
  const contours = contoursOf(geometry);
  const nodeIn = (pts: readonly PlanPoint[]) =>
    pts.findIndex((point) => pointDistance(point, at) <= SAME_NODE);
  const index = contours.findIndex(({ pts }) => nodeIn(pts) >= 0);
  const contour = contours[index];
  if (!contour) return 'This node could not be found in Archicad.';
  const { pts, arcs } = contour;
  const changed = filletNodes(pts, arcs, all ? [...pts.keys()] : [nodeIn(pts)], fillet);
  if (typeof changed === 'string') return changed;
  const label = `${fillet.mode === 'fillet' ? 'Fillet' : 'Chamfer'} ${all ? 'all nodes' : 'a node'}`;
  const edit = reshapeContour(geometry, index, changed, label);
  if (typeof edit === 'string') return edit;
  void edits.runEdit(edit, [id]);
  return null;
}

export async function deleteHole(
  { src, edits, store }: Pick<ArchicadEditor, 'src' | 'edits' | 'store'>,
  { id, at }: NonNullable<ArchicadEditorState['pickedHole']>,
): Refusal {
  const geometry = await readElementGeometry(src, id);
  const [outline, ...holes] = geometry ? contoursOf(geometry) : [];
  if (!geometry || !outline) return UNREAD;
  const hole = holes.findIndex((ring) => distanceToRing(at, contourRing(ring)) <= SAME_NODE);
  if (hole < 0) return 'This hole could not be found in Archicad.';
  const outcome = await edits.runEdit(reshapeSpec(outlineWithoutHole(geometry, hole + 1), 'Delete a hole'), [
    id,
  ]);
  if (outcome.status === 'done') store.getState().setSelected([]);
  return null;
}

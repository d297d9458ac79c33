import {
  type ArchicadOp,
  OPENING_REFUSALS,
  type OpPoint,
  type OpVector,
} from '../../../../shared/cad/archicad/operations';
import type { PlanDocument } from '../../../../shared/cad/plan';
import type { EditSpec } from '../editorTypes';
import { dropOwnedIds } from '../geometry/openings';
import { mirrorPoint, roundCoord } from '../geometry/points';
import {
  alongWall,
  classifyOpeningMoves,
  fitOpeningAt,
  OPENING_PROBLEMS,
  type OpeningMoves,
  type OpeningOffsets,
  type OpeningSlide,
  offsetsOf,
  slideOpenings,
  slideVector,
} from './openingSlides';
import { elementTypesOf, modifyOpForHost, operationsOf } from './operations';

type Ids = readonly string[];

/** Result of an edit that moves doors and windows. */
export interface OpeningRulesResult {
  readonly operations?: readonly ArchicadOp[];
  readonly offsets?: OpeningOffsets;
  readonly refusal?: string;
}

type TransformOp = ArchicadOp<'ac.move' | 'ac.rotate' | 'ac.mirror' | 'ac.multiply' | 'ac.paste'>;

const refused = (refusal: string): OpeningRulesResult => ({ refusal });

const MIRRORED_OFF =
  'Mirrored over this axis, a door or window lands off its wall. Pick an axis nearer to it.';
const COPY_OFF = 'A copy of a door or window would land off its wall. Use a shorter distance.';
const PASTE_ELSEWHERE = 'A door or window can only be pasted back into its own wall: click on that wall.';
const PASTE_STORY = 'A door or window stays in its wall, so it cannot be pasted on another story.';

/** An opening that was pushed back into its wall does not land where it was sent. */
const landsAt = (along: number, target: number) => Math.abs(along - target) <= 1e-6;

/** Combines elements with the same movement into one operation. */
function groupCopiesByVector(
  copies: readonly { readonly id: string; readonly vector: OpPoint }[],
  z: number,
): readonly { readonly ids: Ids; readonly by: OpVector }[] {
  const groups = new Map<string, { ids: string[]; by: OpVector }>();
  for (const { id, vector } of copies) {
    const group = groups.get(vector.join());
    if (group) group.ids.push(id);
    else groups.set(vector.join(), { ids: [id], by: [...vector, z] });
  }
  return [...groups.values()];
}

function slideOpeningsForMove(moves: OpeningMoves, by: OpVector, copy: boolean): OpeningRulesResult | null {
  const { slides, free, refusal } = moves;
  if (refusal) return refused(refusal);
  if (slides.length === 0) return null;
  const [dx, dy, dz] = by;
  const { fitted, problem } = slideOpenings(moves, by, { copy });
  if (problem) return refused(problem);

  const operations: ArchicadOp[] = [];
  if (copy) {
    const copies = fitted.map(({ slide, offset }) => ({ id: slide.el.guid, vector: offset }));
    operations.push(
      ...groupCopiesByVector(copies, dz).map((group) => ({ op: 'ac.move' as const, ...group, copy })),
    );
  } else {
    for (const { slide, fit, shift } of fitted) {
      const { el, opening, wall } = slide;
      const fields = {
        ...(shift !== 0 && { centerOffset: roundCoord(fit.along) }),
        ...(dz !== 0 && { sillHeight: roundCoord(opening.sillHeight + dz) }),
      };
      if (Object.keys(fields).length > 0) {
        operations.push(modifyOpForHost(el.type, [el.guid], wall.guid, fields));
      }
    }
  }
  if (free.length > 0) operations.push({ op: 'ac.move', ids: free, by, ...(copy && { copy }) });
  return { operations, offsets: offsetsOf(moves, [dx, dy], fitted) };
}

export function slideOpeningsForMultiply(
  { slides, free, refusal }: OpeningMoves,
  by: OpVector,
  count: number,
  distribute: boolean,
): OpeningRulesResult | null {
  if (refusal) return refused(refusal);
  if (slides.length === 0) return null;
  for (const slide of slides) {
    const delta = alongWall(slide, by);
    for (let copy = 1; copy <= count; copy++) {
      const step = distribute ? (delta * copy) / count : delta * copy;
      const { problem, along } = fitOpeningAt(slide, step, { copy: true });
      if (problem) return refused(OPENING_PROBLEMS[problem]);
      if (!landsAt(along, slide.from + step)) return refused(COPY_OFF);
    }
  }
  const copies = slides.map((slide) => ({
    id: slide.el.guid,
    vector: slideVector(slide, alongWall(slide, by)),
  }));
  const groups = [...groupCopiesByVector(copies, by[2]), ...(free.length > 0 ? [{ ids: free, by }] : [])];
  return {
    operations: groups.map(({ ids: together, by: vector }) => ({
      op: 'ac.multiply',
      ids: together,
      count,
      by: vector,
      ...(distribute && { distribute }),
    })),
  };
}

/**
 * Returns why openings can't be rotated, or null. Only copies are refused: Archicad handles an opening that
 * is turned in place.
 */
export function checkOpeningRotate({ slides, refusal }: OpeningMoves, copy: boolean): string | null {
  return copy && (slides.length > 0 || refusal) ? OPENING_REFUSALS.rotatedCopy : null;
}

export function checkOpeningMirror(
  { slides, refusal }: OpeningMoves,
  axis: readonly [OpPoint, OpPoint] | null,
  copy: boolean,
): string | null {
  if (copy) return slides.length > 0 || refusal ? OPENING_REFUSALS.mirroredCopy : null;
  if (!axis) return null;
  const [a, b] = axis.map(([x, y]) => ({ x, y }));
  if (!a || !b) return null;
  for (const slide of slides) {
    const { hit, dir, from } = slide;
    const across = Math.abs(dir.x * (b.y - a.y) - dir.y * (b.x - a.x));
    if (across <= 1e-6 * Math.hypot(b.x - a.x, b.y - a.y)) return OPENING_REFUSALS.mirroredAlong;
    const centre = mirrorPoint({ x: hit.a.x + dir.x * from, y: hit.a.y + dir.y * from }, a, b);
    const target = alongWall(slide, [centre.x - hit.a.x, centre.y - hit.a.y]);
    const { problem, along } = fitOpeningAt(slide, target - from);
    if (problem) return OPENING_PROBLEMS[problem];
    if (!landsAt(along, target)) return MIRRORED_OFF;
  }
  return null;
}

export function checkOpeningPaste(
  moves: OpeningMoves,
  by: OpVector,
  cut: boolean,
  floorIndex: number | undefined,
): OpeningRulesResult | null {
  const { slides, refusal } = moves;
  if (refusal) return refused(refusal);
  if (slides.length === 0) return null;
  if (floorIndex !== undefined) return refused(PASTE_STORY);
  const [dx, dy] = by;
  const leaves = ({ dir, hit }: OpeningSlide) => Math.abs(dy * dir.x - dx * dir.y) > hit.width;
  return slides.some(leaves) ? refused(PASTE_ELSEWHERE) : slideOpeningsForMove(moves, by, !cut);
}

const isTransformOp = (op: ArchicadOp): op is TransformOp =>
  ['ac.move', 'ac.rotate', 'ac.mirror', 'ac.multiply', 'ac.paste'].includes(op.op);

function applyOpeningRulesToOp(plan: PlanDocument, op: TransformOp): OpeningRulesResult | null {
  const moves = classifyOpeningMoves(plan, op.ids);
  const refusedWith = (refusal: string | null) => (refusal ? refused(refusal) : null);
  switch (op.op) {
    case 'ac.move':
      return slideOpeningsForMove(moves, op.by, op.copy === true);
    case 'ac.rotate':
      return refusedWith(checkOpeningRotate(moves, op.copy === true));
    case 'ac.mirror':
      return refusedWith(checkOpeningMirror(moves, op.axis, op.copy === true));
    case 'ac.multiply':
      if (!op.by) return refusedWith(checkOpeningRotate(moves, true));
      return slideOpeningsForMultiply(moves, op.by, op.count, op.distribute === true);
    case 'ac.paste':
      return checkOpeningPaste(moves, op.by, op.cut === true, op.floorIndex);
  }
}

/**
 * Applies the rules for doors and windows, which can't leave their wall: an opening that moves alone slides
 * along it, and impossible moves are refused before they reach Archicad. Returns an empty object for edits
 * that move nothing.
 */
export function applyOpeningRules(plan: PlanDocument, spec: EditSpec, ids: Ids): OpeningRulesResult {
  const requested = operationsOf(spec, ids, elementTypesOf(plan, ids));
  const transforms = requested.filter(isTransformOp);
  if (transforms.length === 0) return {};
  const movedIds = new Set(dropOwnedIds(plan, [...new Set(transforms.flatMap((op) => op.ids))]));

  const operations: ArchicadOp[] = [];
  const offsets = new Map<string, OpPoint>();
  for (const op of requested) {
    if (!isTransformOp(op)) {
      operations.push(op);
      continue;
    }
    const own = { ...op, ids: op.ids.filter((id) => movedIds.has(id)) };
    if (own.ids.length === 0) continue;
    const result = applyOpeningRulesToOp(plan, own);
    if (result?.refusal) return result;
    operations.push(...(result?.operations ?? [own]));
    for (const [id, offset] of result?.offsets ?? []) offsets.set(id, offset);
  }
  return offsets.size === 0 ? { operations } : { operations, offsets };
}

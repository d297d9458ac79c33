import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { pointSegmentDistance } from '../../../../../shared/geometry/rings';
import { formatMillimetres } from '../../../../kit/text/typedNumber';
import { drawToolLabel } from '../../../../plans/tools/dimensionLines';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { revitToolElement, toolScale, visibleViewElements } from '../placement/plan';
import { settingsOf } from '../placement/settingsOf';
import { placementTypeRef, planXY } from '../placement/values';
import { placeAnnotation, type RevitAnnotation, startAnnotation } from './annotation';
import {
  type DimensionCourse,
  type DimensionRef,
  dimensionThrough,
  nearestOn,
  revitDimensionRefs,
} from './dimensionRefs';

const REACH_PX = 10;
/** Distance in pixels between the label and the pointer, which would otherwise cover it. */
const LABEL_PX = 20;
/** Sine of the largest angle between lines that count as parallel. */
const PARALLEL = 0.01;
/** Maximum distance in metres between references that count as the same place. */
const SAME_PLACE = 1e-4;

const toolFor = (ribbonId: string, label: string, dimension: 'aligned' | 'linear'): RevitToolSpec => ({
  ribbonId,
  tool: 'dimension',
  label,
  views: ['plan', 'ceiling'],
  creates: true,
  phase: 5,
  annotates: true,
  categories: ['class:DimensionType'],
  dimension,
  settings: settingsOf('dimension', { elements: 'Dimensions' }),
  create: createDimension,
});

/** Tools that measure between references, which the user picks one after the other. */
export const dimensionTools = {
  aligned: toolFor('ann.aligned', 'Aligned Dimension', 'aligned'),
  linear: toolFor('ann.linear', 'Linear Dimension', 'linear'),
};

const isSame = (one: DimensionRef | undefined, other: DimensionRef | undefined): boolean =>
  one?.element === other?.element && one?.face === other?.face;

/** Cached, because the tool needs the references on every pointer move. */
const known = new WeakMap<readonly PlanElement[], readonly DimensionRef[]>();

function shownReferences(context: RevitToolContext<'dimension'>): readonly DimensionRef[] {
  const elements = visibleViewElements(context);
  const references =
    known.get(elements) ??
    elements.flatMap((element) => {
      const { annotation, opening } = element;
      if (annotation) return [];
      const host = opening?.owner ? revitToolElement(context, opening.owner) : undefined;
      return revitDimensionRefs(element, host);
    });
  known.set(elements, references);
  return references;
}

function createDimension(context: RevitToolContext<'dimension'>, spec: RevitToolSpec): RevitTool {
  const isLinear = spec.dimension === 'linear';
  let picked: readonly DimensionRef[] = [];
  let candidates: readonly DimensionRef[] = [];
  /** Number of times that Tab was pressed to choose among the candidates. */
  let tabCount = 0;
  let cursor: PlanPoint | null = null;
  let sent = 0;

  const current = () => candidates[tabCount % Math.max(1, candidates.length)];

  function updateCandidates(point: PlanPoint): void {
    const before = current();
    const reach = REACH_PX / toolScale(context);
    const [first] = picked;
    cursor = point;
    candidates = shownReferences(context)
      .filter(
        (each) =>
          !first ||
          Math.abs(first.direction.x * each.direction.y - first.direction.y * each.direction.x) <= PARALLEL,
      )
      .filter((each) => !picked.some((other) => isSame(other, each)))
      .map((each) => ({ each, distance: pointSegmentDistance(point, ...each.line) }))
      .filter(({ distance }) => distance <= reach)
      // The centre line of a door comes before the faces of its wall at the same distance.
      .toSorted(
        (a, b) =>
          a.distance - b.distance || Number(b.each.face === 'center') - Number(a.each.face === 'center'),
      )
      .map(({ each }) => each);
    if (!isSame(before, current())) tabCount = 0;
  }

  function place(point: PlanPoint): void {
    const view = context.targetView();
    const course = dimensionThrough(picked, point, isLinear);
    if (!view || !course || course.values.some(({ metres }) => metres < SAME_PLACE)) return;
    const [a, b] = course.line.map(planXY);
    const type = placementTypeRef(context.placement());
    const references = picked;
    const annotation: RevitAnnotation = {
      label: `Create ${isLinear ? 'Linear' : 'Aligned'} Dimension`,
      kind: 'Dimension',
      category: 'OST_Dimensions',
      data: {
        references: picked.map(({ element, face }) => ({ element: Number(element), ...(face && { face }) })),
        line: { a, b },
        ...(type && { type }),
      },
      ghost: dimensionShapes(course),
      dependsOn: [...new Set(picked.map(({ element }) => element))],
    };
    placeAnnotation(context, spec, view, annotation, (_, outcome) => {
      // If Revit rejects the dimension, or the user doesn't want it on a sheet, the references stay picked so
      // that it can be placed elsewhere.
      if (outcome.status === 'refused' && !outcome.isUnseen && picked.length === 0) picked = references;
    });
    sent++;
    reset();
  }

  function reset(): void {
    picked = [];
    candidates = [];
    tabCount = 0;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    noSnaps: true,
    start: () => startAnnotation(context, spec),
    down({ raw }) {
      updateCandidates(raw);
      const reference = current();
      if (!reference) {
        place(raw);
        return;
      }
      picked = [...picked, reference];
      updateCandidates(raw);
      tabCount = 0;
    },
    move: ({ raw }) => updateCandidates(raw),
    escape() {
      if (picked.length === 0) return 'exit';
      reset();
      return 'consumed';
    },
    tab() {
      if (candidates.length < 2) return false;
      tabCount = (tabCount + 1) % candidates.length;
      return true;
    },
    key({ key }) {
      if (key !== 'Enter' || !cursor || picked.length < 2) return false;
      place(cursor);
      return true;
    },
    overlay(surface) {
      const reference = current();
      const course = !reference && cursor && dimensionThrough(picked, cursor, isLinear);
      const shown = reference ? [...picked, reference] : picked;
      const shapes: PreviewShape[] = shown.map(({ line }) => ({ kind: 'path', points: line }));
      if (course) shapes.push({ kind: 'path', points: course.line }, ...witnessLines(picked, course));
      drawPreviewShapes(surface, shapes, 'place');
      const write = (at: PlanPoint, text: string, above = 0) => drawToolLabel(surface, at, text, above);
      for (const { metres, at } of course ? course.values : []) write(at, formatMillimetres(metres));
      if (!reference || !cursor) return;
      const count = candidates.length > 1 ? ` (Tab: ${tabCount + 1}/${candidates.length})` : '';
      write(cursor, reference.label + count, LABEL_PX);
    },
    ui: () => ({
      phase: picked.length > 1 ? 'place' : 'pick',
      hint: hintFor(current(), candidates.length, picked.length),
      chain: sent,
    }),
    pressed: (id) => (id === 'place.individualReferences' ? true : undefined),
    dispose: reset,
  };
}

function hintFor(reference: DimensionRef | undefined, candidates: number, picked: number): string {
  const count = picked === 0 ? '' : ` ${picked} ${picked === 1 ? 'reference' : 'references'} picked.`;
  if (reference) {
    const others = candidates > 1 ? '; Tab for the next reference here' : '';
    return `Click to pick ${reference.label}${others}.${count}`;
  }
  const steps = [
    'Pick a wall face or end, a grid, or a door or window centre.',
    'Pick the next reference, parallel to the first.',
    'Click away from the references to place the dimension line (Enter: at the cursor); Esc starts over.',
  ];
  return `${steps[Math.min(picked, 2)]}${count}`;
}

const dimensionShapes = ({ line, values }: DimensionCourse): readonly PreviewShape[] => [
  { kind: 'path', points: line },
  ...values.map(({ metres, at }) => ({ kind: 'label', at, text: formatMillimetres(metres) }) as const),
];

/** Returns the witness lines, from each reference to the dimension line. */
function witnessLines(
  references: readonly DimensionRef[],
  { feet }: DimensionCourse,
): readonly PreviewShape[] {
  return feet.flatMap((foot, at) => {
    const reference = references[at];
    if (!reference) return [];
    return [{ kind: 'path', points: [nearestOn(reference, foot), foot], dash: true } as const];
  });
}

import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { visibleViewElements } from '../placement/plan';
import { settingsOf } from '../placement/settingsOf';
import { placementTypeRef, planXY, setPlacementValues } from '../placement/values';
import type { RevitToolCommand } from '../toolCommands';
import { metresOnPaper, placeAnnotation, startAnnotation } from './annotation';
import { drawTarget, elementAround } from './pointing';

export const spotElevationTool: RevitToolSpec = {
  ribbonId: 'ann.spotElevation',
  tool: 'spot',
  label: 'Spot Elevation',
  views: ['plan', 'ceiling'],
  creates: true,
  phase: 5,
  annotates: true,
  categories: ['class:SpotDimensionType'],
  settings: settingsOf('spot', { elements: 'Spot Elevations' }),
  create: createSpotTool,
};

const FACES: Readonly<Partial<Record<RevitToolCommand, 'top' | 'bottom'>>> = {
  'place.spotTop': 'top',
  'place.spotBottom': 'bottom',
};

// Sizes on paper, in mm.
const MARK = 1.2;
const SHOULDER = 3;

interface Picked {
  readonly element: PlanElement;
  readonly at: PlanPoint;
}

function thingOf({ roof, type }: PlanElement): string {
  if (roof) return 'roof';
  return type === 'Ceiling' ? 'ceiling' : 'floor';
}

function createSpotTool(context: RevitToolContext<'spot'>, spec: RevitToolSpec): RevitTool {
  let hovered: PlanElement | null = null;
  let cursor: PlanPoint | null = null;
  /** The picked point whose value still has to be placed. */
  let pending: Picked | null = null;
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const hasLeader = () => values().leader !== false;
  const face = () => (values().face === 'bottom' ? 'bottom' : 'top');
  const onPaper = (millimetres: number) => metresOnPaper(context.targetView() ?? { scale: 100 }, millimetres);

  const surfaceAt = (point: PlanPoint) =>
    elementAround(visibleViewElements(context), point, ({ slab, roof }) => slab ?? roof);

  /**
   * Returns the bend of the leader, at the height of the text and on the side from which the leader comes.
   */
  function bendOf(from: PlanPoint, end: PlanPoint): PlanPoint {
    const shoulder = onPaper(SHOULDER);
    return { x: from.x < end.x ? end.x - shoulder : end.x + shoulder, y: end.y };
  }

  const markAt = (center: PlanPoint): PreviewShape => ({ kind: 'circle', center, r: onPaper(MARK) });

  const leaderTo = (from: PlanPoint, end: PlanPoint, text: string): readonly PreviewShape[] => [
    { kind: 'path', points: [from, bendOf(from, end), end] },
    { kind: 'label', at: end, text },
  ];

  /** Places the spot elevation, without a leader if `end` is null. */
  function place({ element, at }: Picked, end: PlanPoint | null): void {
    const view = context.targetView();
    if (!view) return;
    const type = placementTypeRef(context.placement());
    sent++;
    placeAnnotation(context, spec, view, {
      kind: 'SpotElevation',
      label: 'Create Spot Elevation',
      category: 'OST_SpotElevations',
      data: {
        element: Number(element.guid),
        face: face(),
        point: planXY(at),
        leader: end !== null && { bend: planXY(bendOf(at, end)), end: planXY(end) },
        ...(type && { type }),
      },
      ghost: [markAt(at), ...(end ? leaderTo(at, end, 'EL') : [])],
      dependsOn: [element.guid],
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    noSnaps: true,
    start: () => startAnnotation(context, spec),
    down({ raw }) {
      cursor = raw;
      if (pending) {
        place(pending, raw);
        pending = null;
        return;
      }
      hovered = surfaceAt(raw);
      if (!hovered) return;
      const picked = { element: hovered, at: raw };
      if (hasLeader()) pending = picked;
      else place(picked, null);
    },
    move({ raw }) {
      cursor = raw;
      if (!pending) hovered = surfaceAt(raw);
    },
    escape() {
      if (!pending) return 'exit';
      pending = null;
      return 'consumed';
    },
    anchor: () => pending?.at ?? null,
    overlay(surface, scene) {
      drawTarget(surface, scene, pending?.element ?? hovered);
      if (!cursor || !(pending ?? hovered)) return;
      const value = face() === 'top' ? 'Top elevation' : 'Bottom elevation';
      const shapes = pending
        ? [markAt(pending.at), ...leaderTo(pending.at, cursor, value)]
        : [markAt(cursor)];
      drawPreviewShapes(surface, shapes, 'place');
    },
    ui() {
      if (pending) {
        const hint = 'Click where the elevation value goes; Esc picks another point.';
        return { phase: 'leader', hint, chain: sent };
      }
      const then = hasLeader() ? ', then place the value' : '';
      const hint = hovered
        ? `Click to take the ${face()} elevation of this ${thingOf(hovered)}${then}.`
        : 'Click a floor, roof or ceiling where its elevation is wanted.';
      return { phase: 'pick', hint, chain: sent };
    },
    command(id) {
      const chosen = FACES[id];
      if (chosen) setPlacementValues(context, { face: chosen });
      else if (id === 'place.leader') setPlacementValues(context, { leader: !hasLeader() });
    },
    pressed(id) {
      if (id === 'place.leader') return hasLeader();
      return id in FACES ? FACES[id] === face() : undefined;
    },
  };
}

import { type PlanPoint, WORKSHEET_STORY } from '../../../../../shared/cad/plan';
import { number } from '../../../../../shared/read';
import { formatMillimetres } from '../../../../kit/text/typedNumber';
import { doubleClickDetector, nearPoint } from '../../../../plans/tools/clicks';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { crossShapes, drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import { DimensionToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec, FieldOption } from '../../editorTypes';
import { DIMENSION_TYPES, MARKER_TYPES, TEXT_POSITIONS, WITNESS_FORMS } from '../../fields/choices';
import { roundCoord, unitVector } from '../../geometry/points';
import { placeElements } from '../creating/placeElements';
import { unknownDefault } from '../drafting/typedText';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, paperSizeSetting, penSetting, toolSetting } from '../settings/toolSettings';
import { scaleOf } from '../toolSession';

const choice = (key: string, label: string, choices: readonly FieldOption[]) =>
  toolSetting('select', key, label, {
    info: true,
    fromDefaults: unknownDefault,
    options: () => choices,
  });

/** All settings for the appearance that are sent to Archicad. */
const LOOK = [
  choice('appearance', 'Dimension Type', DIMENSION_TYPES),
  choice('markerType', 'Marker Type', MARKER_TYPES),
  paperSizeSetting('markerSize', 'Marker Size (mm)'),
  penSetting('markerPen', 'Marker Pen'),
  choice('witnessForm', 'Witness Line', WITNESS_FORMS),
  toolSetting('length', 'witnessVal', 'Witness Line Length', { info: true, min: 0 }),
  penSetting('linePen', 'Dimension Line Pen'),
  choice('textPosition', 'Text Position', TEXT_POSITIONS),
  paperSizeSetting('textHeight', 'Text Size (mm)', {}),
  penSetting('textPen', 'Text Pen', { info: false }),
  toolSetting('text', 'textFont', 'Font'),
  toolSetting('bool', 'textFrame', 'Text Frame'),
];

export const dimensionTool = drawTool({
  tool: 'dimension',
  label: 'Dimension',
  draws: {
    icon: DimensionToolIcon,
    kind: 'Dimension',
    defaultsType: null,
    worksheets: true,
    settings: [LAYER_SETTING, ...LOOK],
    methods: [
      { id: 'skew', label: 'Skew' },
      { id: 'horizontal', label: 'Horizontal' },
      { id: 'vertical', label: 'Vertical' },
    ],
  },
  create: measuresLines,
});

interface Witness {
  readonly at: PlanPoint;
  /** Element that the point belongs to. The dimension follows this element. */
  readonly element?: string;
}

const HELD_KINDS = ['endpoint', 'midpoint', 'center'];
const TOGGLE_PX = 6;

function measuresLines(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  let points: readonly Witness[] = [];
  /** Whether all points are set. The next click then places the dimension line. */
  let isPlacing = false;
  /**
   * Whether the last press added a point. If it turns out to be the first of a double click, the point is
   * removed.
   */
  let hasAdded = false;
  let cursor: PlanPoint | null = null;
  const isDoubleClick = doubleClickDetector();
  const reset = () => {
    [points, isPlacing, hasAdded] = [[], false, false];
  };

  function direction(): PlanPoint {
    const { method } = context.settings();
    if (method === 'vertical') return { x: 0, y: 1 };
    const [a, b] = points;
    const along = method === 'skew' && a && b && unitVector({ x: b.at.x - a.at.x, y: b.at.y - a.at.y });
    return along || { x: 1, y: 0 };
  }

  const preview = (at: PlanPoint) =>
    dimensionShapes(
      points.map((point) => point.at),
      direction(),
      at,
      1 / scaleOf(context),
    );

  function place(at: PlanPoint): void {
    const measured = points;
    const { x, y } = direction();
    void placeElements(context, {
      kind: 'Dimension',
      label: 'Dimension',
      ghost: preview(at),
      items: ({ story, values }) => {
        const settings = Object.fromEntries(
          LOOK.flatMap(({ key }) => (values[key] === undefined ? [] : [[key, values[key]]])),
        );
        return [
          {
            points: measured.map((point) => ({
              ...point,
              at: [roundCoord(point.at.x), roundCoord(point.at.y)],
            })),
            direction: [x, y],
            linePos: [roundCoord(at.x), roundCoord(at.y)],
            ...(Object.keys(settings).length > 0 && { settings }),
            ...(story.index !== WORKSHEET_STORY && { floorIndex: story.index }),
            layerIndex: number(values.layerIndex),
          },
        ];
      },
    });
    reset();
  }

  function finishPoints(): void {
    if (hasAdded) points = points.slice(0, -1);
    if (points.length >= 2) isPlacing = true;
    else reset();
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down(pointer) {
      const { point, snap } = pointer;
      if (isPlacing) {
        place(point);
        return;
      }
      if (isDoubleClick(pointer)) {
        finishPoints();
        return;
      }
      const known = points.find(({ at }) => nearPoint(at, point, scaleOf(context), TOGGLE_PX));
      hasAdded = !known;
      if (known) points = points.filter((each) => each !== known);
      else {
        const element = HELD_KINDS.includes(snap?.kind ?? '') ? snap?.element : undefined;
        points = [...points, { at: point, ...(element && { element }) }];
      }
    },
    move({ point }) {
      cursor = point;
    },
    escape() {
      if (points.length === 0) return 'exit';
      reset();
      return 'consumed';
    },
    key({ key }) {
      if (isPlacing) return false;
      if (key === 'Enter' && points.length >= 2) isPlacing = true;
      else if (key === 'Backspace' && points.length > 0) {
        points = points.slice(0, -1);
        hasAdded = false;
      } else return false;
      return true;
    },
    anchor: () => (isPlacing ? null : (points.at(-1)?.at ?? null)),
    extraSnaps: () => points.map(({ at }) => ({ ...at, kind: 'endpoint' })),
    overlay(surface) {
      const k = 1 / surface.view.scale;
      const markers = points.flatMap(({ at }): PreviewShape[] => [
        { kind: 'circle', center: at, r: 5 * k },
        ...crossShapes(at, 7 * k),
      ]);
      const line = isPlacing && cursor ? preview(cursor) : [];
      drawPreviewShapes(surface, [...markers, ...line], 'place');
    },
    ui() {
      if (isPlacing) return { phase: 'line', hint: 'Enter Dimension Line Position.' };
      return points.length > 0
        ? { phase: 'next', hint: 'Enter Next Dimension Node Point.' }
        : { phase: 'start', hint: 'Enter First Dimension Node Point.' };
    },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) reset();
    },
  };
}

/**
 * Returns the dimension line through a point, with its texts. `d` is the direction of the line and `k` the
 * size of a pixel in metres.
 */
function dimensionShapes(
  points: readonly PlanPoint[],
  d: PlanPoint,
  through: PlanPoint,
  k: number,
): readonly PreviewShape[] {
  const along = ({ x, y }: PlanPoint) => (x - through.x) * d.x + (y - through.y) * d.y;
  const footAt = (distance: number) => ({ x: through.x + d.x * distance, y: through.y + d.y * distance });
  const distances = points.map(along).sort((a, b) => a - b);
  const first = distances[0];
  const last = distances.at(-1);
  if (first === undefined || last === undefined || distances.length < 2) return [];
  const slash = { x: 3 * k * (d.x - d.y), y: 3 * k * (d.y + d.x) };
  return [
    { kind: 'path', points: [footAt(first), footAt(last)] },
    ...points.map((point): PreviewShape => ({ kind: 'path', points: [point, footAt(along(point))] })),
    ...distances.flatMap((distance, at): PreviewShape[] => {
      const foot = footAt(distance);
      const tick: PreviewShape = {
        kind: 'path',
        points: [
          { x: foot.x - slash.x, y: foot.y - slash.y },
          { x: foot.x + slash.x, y: foot.y + slash.y },
        ],
      };
      const next = distances[at + 1];
      if (next === undefined || next - distance <= 1e-6) return [tick];
      const middle = footAt((distance + next) / 2);
      const place = { x: middle.x - 9 * k * d.y, y: middle.y + 9 * k * d.x };
      return [tick, { kind: 'label', at: place, text: formatMillimetres(next - distance) }];
    }),
  ];
}

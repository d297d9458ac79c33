import type { PlanElement, PlanOutline, PlanPoint } from '../../../../../shared/cad/plan';
import { pointInPolygonWithHoles } from '../../../../../shared/geometry/rings';
import { filledText, flag, number } from '../../../../../shared/read';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { crossShapes, drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import { LevelDimensionToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { roundCoord, roundPoint } from '../../geometry/points';
import { placeElements } from '../creating/placeElements';
import { onPaper } from '../drafting/typedText';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, paperSizeSetting, penSetting, toolSetting } from '../settings/toolSettings';

const USUAL_MARKER_MM = 3;

export const levelDimensionTool = drawTool({
  tool: 'levelDimension',
  label: 'Level Dimension',
  draws: {
    icon: LevelDimensionToolIcon,
    kind: 'LevelDimension',
    defaultsType: null,
    worksheets: 'Level Dimension works on a floor plan: a level dimension shows a story or an element of it.',
    methods: [{ id: 'point', label: 'Level Dimension' }],
    settings: [
      LAYER_SETTING,
      toolSetting('number', 'dimForm', 'Marker Type (0-19)', { info: true, min: 0, max: 19 }),
      paperSizeSetting('textHeight', 'Font Size (mm)'),
      paperSizeSetting('markerSize', 'Marker Size (mm)'),
      toolSetting('angle', 'angle', 'Rotation', { info: true }),
      penSetting('textPen', 'Text Pen'),
      penSetting('pen', 'Marker Pen'),
      toolSetting('bool', 'needPlus', 'Plus Sign for Positive Values'),
    ],
  },
  create: measuresLevels,
});

const surfaceOf = ({ slab, roof, mesh }: PlanElement): PlanOutline | undefined => slab ?? roof ?? mesh;

/** Returns the topmost element whose area contains the point. */
export function elementUnder(
  elements: readonly PlanElement[],
  point: PlanPoint,
  outlineOf: (element: PlanElement) => PlanOutline | undefined,
): PlanElement | null {
  let top: PlanElement | null = null;
  for (const element of elements) {
    const area = outlineOf(element);
    const isUnder = area && pointInPolygonWithHoles(point, area.outline, area.holes);
    if (isUnder && (!top || element.drawIndex >= top.drawIndex)) top = element;
  }
  return top;
}

function measuresLevels(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  let cursor: PlanPoint | null = null;
  const surfaceAt = (point: PlanPoint) => elementUnder(context.storyElements(), point, surfaceOf);

  function marker(at: PlanPoint, surface: PlanElement | null): readonly PreviewShape[] {
    const r = onPaper(context, number(context.values().markerSize) ?? USUAL_MARKER_MM) / 2;
    const shapes: PreviewShape[] = [{ kind: 'circle', center: at, r }, ...crossShapes(at, 1.6 * r)];
    const level = context.story()?.level ?? 0;
    const text = `${level >= 0 ? '+' : ''}${level.toFixed(3)}`;
    if (!surface) shapes.push({ kind: 'label', at: { x: at.x + 4 * r, y: at.y + 2 * r }, text });
    return shapes;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down({ point }) {
      const surface = surfaceAt(point);
      void placeElements(context, {
        kind: 'LevelDimension',
        label: 'Level Dim.',
        ghost: marker(point, surface),
        ...(surface && { hostIds: [surface.guid] }),
        items: ({ story, values }) => {
          const form = number(values.dimForm);
          return [
            {
              position: roundPoint(point),
              ...(surface ? { parentElementId: { guid: surface.guid } } : { level: roundCoord(story.level) }),
              floorIndex: story.index,
              layerIndex: number(values.layerIndex),
              ...(form !== undefined &&
                Number.isInteger(form) &&
                form >= 0 &&
                form <= 19 && { dimForm: form }),
              textHeight: number(values.textHeight),
              textPen: number(values.textPen),
              pen: number(values.pen),
              markerSize: number(values.markerSize),
              angle: number(values.angle),
              needPlus: flag(values.needPlus),
              favoriteName: filledText(values.favoriteName),
            },
          ];
        },
      });
    },
    move({ point }) {
      cursor = point;
    },
    overlay(surface) {
      if (!cursor) return;
      const host = surfaceAt(cursor);
      const points = host && surfaceOf(host)?.outline;
      const outline: readonly PreviewShape[] = points
        ? [{ kind: 'path', points, closed: true, dash: true }]
        : [];
      drawPreviewShapes(surface, [...outline, ...marker(cursor, host)], 'place');
    },
    ui: () => ({ phase: 'place', hint: 'Enter Level Dimension Location.' }),
  };
}

import type { PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { isRecord } from '../../../../../shared/isRecord';
import { filledText, number, recordsInPlace } from '../../../../../shared/read';
import { nextElementName } from '../../../../plans/rooms/nextElementName';
import { drawDimensionLine } from '../../../../plans/tools/dimensionLines';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import { readArchicad } from '../../archicadReads';
import { GridElementToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { roundPoint, unitVector } from '../../geometry/points';
import { placeElements } from '../creating/placeElements';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, toolSetting } from '../settings/toolSettings';

const MARKER_TEXT = 'AC_MarkerText_1';
const BUBBLE = 0.4;
const MIN_LENGTH = 0.05;

export const gridElementTool = drawTool({
  tool: 'gridElement',
  label: 'Grid Element',
  draws: {
    icon: GridElementToolIcon,
    kind: 'GridElement',
    defaultsType: null,
    methods: [{ id: 'line', label: 'Grid Line' }],
    settings: [toolSetting('text', 'name', 'Marker Text', { info: true }), LAYER_SETTING],
  },
  create: drawsGrid,
});

interface Parameter {
  readonly name: string;
  readonly value: unknown;
}

/**
 * Creates the tool for grid lines. New lines continue the names of the existing ones and copy their
 * appearance.
 */
function drawsGrid(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  const { store } = context;
  let start: PlanPoint | null = null;
  let cursor: PlanPoint | null = null;
  let next = '1';
  let markerParameters: readonly Parameter[] = [];

  const chosenName = () => filledText(context.settings().values.name);
  const marker = () => chosenName() ?? next;

  async function readGrid(): Promise<void> {
    const answer = await readArchicad(store.getState().src, 'GetGridElements', { includeParameters: true });
    const lines = recordsInPlace(answer?.gridElements).map((line) => recordsInPlace(line?.parameters));
    const texts = lines.flatMap((parameters) =>
      parameters.flatMap((parameter) =>
        parameter?.name === MARKER_TEXT ? (filledText(parameter.value) ?? []) : [],
      ),
    );
    const last = texts.sort(new Intl.Collator(undefined, { numeric: true }).compare).at(-1);
    if (last !== undefined) next = nextElementName(last);
    markerParameters = (lines[0] ?? []).flatMap((parameter): readonly Parameter[] => {
      if (!isRecord(parameter) || parameter.dimension1 || (parameter.value ?? null) === null) return [];
      const name = filledText(parameter.name);
      return name === undefined || name === MARKER_TEXT ? [] : [{ name, value: parameter.value }];
    });
    context.publish();
  }

  const shapes = (from: PlanPoint, to: PlanPoint, text: string): readonly PreviewShape[] => [
    { kind: 'path', points: [from, to] },
    { kind: 'circle', center: to, r: BUBBLE },
    { kind: 'label', at: to, text },
  ];

  function finish(from: PlanPoint, to: PlanPoint): void {
    start = null;
    const text = marker();
    const isOwn = chosenName() !== undefined;
    void placeElements(context, {
      kind: 'GridElement',
      label: `Draw grid line ${text}`,
      ghost: shapes(from, to, text),
      items: ({ story, values }) => [
        {
          begCoordinate: roundPoint(from),
          endCoordinate: roundPoint(to),
          floorIndex: story.index,
          layerIndex: number(values.layerIndex),
          parameters: [...markerParameters, { name: MARKER_TEXT, value: text }],
        },
      ],
    });
    next = nextElementName(text);
    if (!isOwn) return;
    const { method, values } = context.settings();
    store.getState().setDrawSettings(spec.tool, { method, values: { ...values, name: next } });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start() {
      void readGrid();
      return undefined;
    },
    down({ point }) {
      if (!start) start = point;
      else if (pointDistance(start, point) >= MIN_LENGTH) finish(start, point);
    },
    move({ point }) {
      cursor = point;
    },
    escape() {
      if (!start) return 'exit';
      start = null;
      return 'consumed';
    },
    anchor: () => start,
    minimum: { noun: 'grid line', length: MIN_LENGTH },
    commitTyped(metres) {
      const unit = start && cursor && unitVector({ x: cursor.x - start.x, y: cursor.y - start.y });
      if (!start || !unit) return false;
      finish(start, { x: start.x + unit.x * metres, y: start.y + unit.y * metres });
      return true;
    },
    overlay(surface) {
      if (!start || !cursor) return;
      drawPreviewShapes(surface, shapes(start, cursor, marker()), 'place');
      const typed = context.typed();
      if (typed !== null) drawDimensionLine(surface, start, cursor, '', typed);
    },
    ui: () =>
      start
        ? { phase: 'end', hint: `Click the end of grid line ${marker()} · type a length · Esc steps back` }
        : { phase: 'start', hint: `Click the start of grid line ${marker()}` },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) start = null;
    },
  };
}

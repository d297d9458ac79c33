import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { filledText, number } from '../../../../../shared/read';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import { LabelToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { LEADER_SHAPES } from '../../fields/choices';
import { roundPoint } from '../../geometry/points';
import { draftingPayload } from '../creating/payloads';
import { placeElements } from '../creating/placeElements';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, penSetting, toolSetting } from '../settings/toolSettings';
import {
  onPaper,
  TEXT_HEIGHT_SETTING,
  TEXT_STYLE_SETTINGS,
  TypedText,
  textStylePayload,
  unknownDefault,
} from './typedText';

const LEADER_MM = 10;

export const labelTool = drawTool({
  tool: 'label',
  label: 'Label',
  draws: {
    icon: LabelToolIcon,
    kind: 'Label',
    defaultsType: null,
    worksheets: true,
    methods: [
      { id: 'associative', label: 'Associative' },
      { id: 'independent', label: 'Independent' },
    ],
    settings: [
      LAYER_SETTING,
      toolSetting('select', 'leaderInput', 'Leader Input', {
        info: true,
        options: () => [
          { value: 'click', label: 'One Click' },
          { value: 'nodes', label: 'By Nodes' },
        ],
      }),
      toolSetting('text', 'fontName', 'Font', { info: true }),
      TEXT_HEIGHT_SETTING,
      penSetting('penIndex', 'Text Pen'),
      ...TEXT_STYLE_SETTINGS,
      toolSetting('select', 'leaderShape', 'Leader Shape', {
        fromDefaults: unknownDefault,
        options: () => LEADER_SHAPES,
      }),
    ],
  },
  create: writesLabels,
});

/** Creates the tool for labels. A label points at the element that it belongs to, or only at a position. */
function writesLabels(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  const typed = new TypedText(context);
  let nodes: PlanRing = [];
  let owner: string | null = null;
  let cursor: PlanPoint | null = null;
  /** Leader line while the text is being typed. */
  let leader: PlanRing = [];

  const isAttached = () => context.settings().method !== 'independent';
  const isByNodes = () => context.settings().values.leaderInput === 'nodes';

  function elementUnder({ hit, snap }: ToolPointer): string | null {
    const id = hit ?? snap?.element;
    return context.storyElements().find(({ guid, type }) => guid === id && type !== 'Label')?.guid ?? null;
  }

  function leaderFrom({ x, y }: PlanPoint): PlanRing {
    const d = onPaper(context, LEADER_MM);
    return [
      { x, y },
      { x: x + d, y: y + d },
      { x: x + 2 * d, y: y + d },
    ];
  }

  function write(points: PlanRing): void {
    const parent = owner;
    const [begin, middle, end] = points;
    [nodes, owner, leader] = [[], null, points];
    if (!begin || !middle || !end) return;
    typed.type(end, 'LeftMiddle', (text, changes, heightMm, place) => {
      const [first = '', ...more] = text.split(/\r\n?|\n/);
      return placeElements(context, {
        place,
        kind: 'Label',
        label: 'Label',
        isKept: true,
        ...(parent !== null && { hostIds: [parent] }),
        ghost: [{ kind: 'path', points }, ...typed.ghost(end, 'LeftMiddle', text, heightMm)],
        items: (payload) => {
          const { layerIndex, ...place } = draftingPayload(payload);
          const { values } = payload;
          const leaderShape = filledText(values.leaderShape);
          const post = {
            ...(layerIndex !== undefined && { header: { layerIndex } }),
            ...(more.length > 0 && { modify: { text } }),
          };
          return [
            {
              ...(parent !== null && { parentElementId: { guid: parent } }),
              labelClass: 'Text',
              text: first,
              begCoordinate: roundPoint(begin),
              midCoordinate: roundPoint(middle),
              endCoordinate: roundPoint(end),
              ...textStylePayload(values, changes, {
                height: changes.heightMm ?? number(values.textHeight),
              }),
              ...(leaderShape && { leaderLine: { leaderShape } }),
              ...place,
              ...(Object.keys(post).length > 0 && { post }),
            },
          ];
        },
      });
    });
  }

  function pending(): PlanRing {
    if (typed.isOpen) return leader;
    if (!cursor) return [];
    if (nodes.length > 0) return [...nodes, cursor];
    return !isByNodes() && (!isAttached() || owner !== null) ? leaderFrom(cursor) : [];
  }

  return {
    ...PLAIN_TOOL,
    spec,
    get noSnaps() {
      return typed.isOpen;
    },
    down(pointer) {
      // The press that closes a text doesn't start another one.
      if (context.store.getState().inPlaceText) return;
      const { point } = pointer;
      if (nodes.length === 0) {
        owner = isAttached() ? elementUnder(pointer) : null;
        if (isAttached() && owner === null) return;
      }
      if (nodes.length === 0 && !isByNodes()) write(leaderFrom(point));
      else {
        nodes = [...nodes, point];
        if (nodes.length === 3) write(nodes);
      }
    },
    move(pointer) {
      cursor = pointer.point;
      if (nodes.length === 0) owner = isAttached() ? elementUnder(pointer) : null;
    },
    up: () => typed.show(),
    escape() {
      if (!typed.isOpen && nodes.length === 0) return 'exit';
      typed.cancel();
      nodes = [];
      return 'consumed';
    },
    anchor: () => nodes.at(-1) ?? null,
    overlay(surface) {
      const points = pending();
      const shapes: readonly PreviewShape[] = points.length > 1 ? [{ kind: 'path', points }] : [];
      drawPreviewShapes(surface, shapes, 'place');
    },
    ui() {
      if (typed.isOpen) return { phase: 'text', hint: 'Type Text.' };
      if (nodes.length === 2) return { phase: 'handle', hint: 'Enter Next Node of Label Handle.' };
      if (nodes.length === 1) return { phase: 'leader', hint: 'Enter Next Node of Label Leading Line.' };
      const hint = isAttached() ? 'Click an Element to attach a Label.' : 'Click where the label points to.';
      return { phase: 'start', hint };
    },
    dispose() {
      typed.leave();
      nodes = [];
    },
  };
}

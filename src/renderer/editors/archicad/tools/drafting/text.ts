import { type PlanPoint, WORKSHEET_STORY } from '../../../../../shared/cad/plan';
import { flag, number } from '../../../../../shared/read';
import { doubleClickDetector } from '../../../../plans/tools/clicks';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import { TextToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { roundPoint } from '../../geometry/points';
import { layerAndFavorite } from '../creating/payloads';
import { placeElements } from '../creating/placeElements';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, penSetting, toolSetting } from '../settings/toolSettings';
import { TEXT_HEIGHT_SETTING, TEXT_STYLE_SETTINGS, TypedText, textStylePayload } from './typedText';

const NO_WIDTH = "The Archicad plugin cannot set a text block's width: this text keeps a flexible width.";

export const textTool = drawTool({
  tool: 'text',
  label: 'Text',
  draws: {
    icon: TextToolIcon,
    keys: ['T'],
    kind: 'Text',
    defaultsType: null,
    worksheets: true,
    methods: [{ id: 'point', label: 'Text' }],
    settings: [
      LAYER_SETTING,
      toolSetting('text', 'fontName', 'Font', { info: true }),
      TEXT_HEIGHT_SETTING,
      toolSetting('angle', 'angle', 'Rotation', { info: true }),
      ...TEXT_STYLE_SETTINGS,
      penSetting('penIndex', 'Text Pen'),
      toolSetting('bool', 'usedContour', 'Text Contour Line', { info: true }),
      penSetting('contourPenIndex', 'Contour Pen'),
    ],
  },
  create: writesTexts,
});

/**
 * Creates the tool for texts. A double click starts a text with flexible width; two clicks define a frame.
 */
function writesTexts(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  const typed = new TypedText(context);
  const isDoubleClick = doubleClickDetector();
  let corner: PlanPoint | null = null;
  let cursor: PlanPoint | null = null;

  function write(at: PlanPoint): void {
    typed.type(at, 'LeftTop', (text, changes, heightMm, place) =>
      placeElements(context, {
        place,
        kind: 'Text',
        label: 'Text',
        isKept: true,
        ghost: typed.ghost(at, 'LeftTop', text, heightMm),
        items: (payload) => {
          const { story, values } = payload;
          return [
            {
              coordinate: { ...roundPoint(at), z: 0 },
              text,
              height: changes.heightMm ?? number(values.textHeight),
              ...textStylePayload(values, changes, {
                angle: number(values.angle),
                usedContour: flag(values.usedContour),
                contourPenIndex: number(values.contourPenIndex),
                anchor: 'LeftTop',
              }),
              ...(story.index !== WORKSHEET_STORY && { floorIndex: story.index }),
              ...layerAndFavorite(payload),
            },
          ];
        },
      }),
    );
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
      const isDouble = isDoubleClick(pointer);
      const from = corner;
      corner = from ? null : point;
      if (!from) return;
      if (isDouble) write(from);
      else {
        write({ x: Math.min(from.x, point.x), y: Math.max(from.y, point.y) });
        context.store.getState().setCanvasNotice(NO_WIDTH);
      }
    },
    move({ point }) {
      cursor = point;
    },
    up: () => typed.show(),
    escape() {
      if (!typed.isOpen && !corner) return 'exit';
      typed.cancel();
      corner = null;
      return 'consumed';
    },
    anchor: () => corner,
    overlay(surface) {
      if (!corner || !cursor) return;
      const frame = [corner, { x: cursor.x, y: corner.y }, cursor, { x: corner.x, y: cursor.y }];
      drawPreviewShapes(surface, [{ kind: 'path', points: frame, closed: true, dash: true }], 'place');
    },
    ui() {
      if (typed.isOpen) return { phase: 'text', hint: 'Type Text.' };
      return corner
        ? { phase: 'frame', hint: 'Complete Text Block Frame.' }
        : {
            phase: 'start',
            hint: 'Draw a Fixed Width Text Block or Double-Click for a Flexible Width Text Block.',
          };
    },
    dispose() {
      typed.leave();
      corner = null;
    },
  };
}

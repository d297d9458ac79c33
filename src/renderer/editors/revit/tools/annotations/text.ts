import type { PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { activeRevitView } from '../../store/readers';
import { rectangleCorners } from '../lineChain';
import { settingsOf } from '../placement/settingsOf';
import { setPlacementValues } from '../placement/values';
import { metresOnPaper, startAnnotation } from './annotation';
import { commitNote, noteStyle, TEXT_TOOL } from './textNotes';

/** Maximum distance in pixels between press and release for a click. */
const CLICK_PX = 6;

/** Places text notes in a view. A click sets the position, and `RevitTextEditor` is the field for typing. */
export const textTool: RevitToolSpec = {
  ribbonId: 'ann.text',
  tool: TEXT_TOOL,
  label: 'Text',
  views: ['plan', 'ceiling'],
  creates: true,
  phase: 5,
  annotates: true,
  categories: ['class:TextNoteType'],
  settings: settingsOf('text', { elements: 'Text Notes' }),
  create: createText,
};

const ALIGN_COMMANDS = ['place.alignLeft', 'place.alignCenter', 'place.alignRight'];

function createText(context: RevitToolContext<'text'>, spec: RevitToolSpec): RevitTool {
  const { store } = context;
  /** Point to which the leader of the next note points. */
  let arrow: PlanPoint | null = null;
  let pressed: Pick<ToolPointer, 'point' | 'screen'> | null = null;
  let cursor: Pick<ToolPointer, 'point' | 'screen'> | null = null;
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const hasLeader = () => values().leader === true;
  const typed = () => {
    const { textEdit } = store.getState();
    return textEdit?.mode === 'new' ? textEdit : null;
  };
  const commit = () => {
    if (typed() && commitNote(context)) sent++;
  };

  function drop(): void {
    arrow = null;
    store.getState().setTextEdit(null);
  }

  function open(from: PlanPoint, to: PlanPoint | null): void {
    const target = context.targetView();
    const story = context.story();
    const view = activeRevitView(store.getState());
    if (!target || !story || !view) return;
    const widthMm = to ? Math.abs(to.x - from.x) / metresOnPaper(target, 1) : 0;
    const { sizeMm } = noteStyle({ mode: 'new' }, store.getState());
    store.getState().setTextEdit({
      mode: 'new',
      at: to ? { x: Math.min(from.x, to.x), y: Math.max(from.y, to.y) } : from,
      widthMm: widthMm > sizeMm ? widthMm : null,
      value: '',
      viewId: target.id,
      story: story.index,
      view,
      ...(arrow && { leader: arrow }),
    });
    arrow = null;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    // Snaps have no use while the user types.
    get noSnaps() {
      return typed() !== null;
    },
    start: () => startAnnotation(context, spec),
    down({ point, screen }) {
      cursor = { point, screen };
      if (typed()) commit();
      else pressed = cursor;
    },
    move({ point, screen }) {
      cursor = { point, screen };
    },
    up({ point, screen }) {
      const from = pressed;
      pressed = null;
      if (!from || typed()) return;
      if (hasLeader() && !arrow) arrow = from.point;
      else open(from.point, pointDistance(from.screen, screen) > CLICK_PX ? point : null);
    },
    escape() {
      if (!typed() && !arrow) return 'exit';
      drop();
      return 'consumed';
    },
    anchor: () => arrow,
    overlay(surface) {
      const note = typed();
      const shapes: PreviewShape[] = [];
      const [tip, end] = note ? [note.leader, note.at] : [arrow, cursor?.point];
      if (tip && end) shapes.push({ kind: 'path', points: [tip, end] });
      if (pressed && cursor && !note && pointDistance(pressed.screen, cursor.screen) > CLICK_PX) {
        const points = rectangleCorners(pressed.point, cursor.point);
        shapes.push({ kind: 'path', points, closed: true, dash: true });
      }
      drawPreviewShapes(surface, shapes, 'place');
    },
    ui() {
      const at = (phase: string, hint: string) => ({ phase, hint, chain: sent });
      if (typed()) {
        return at('typing', 'Type the text. Enter places it, Shift+Enter starts a new line, Esc drops it.');
      }
      if (!hasLeader()) return at('start', 'Click to place text, or drag to give it a width.');
      return arrow ? at('text', 'Click where the text goes.') : at('start', 'Click where the leader points.');
    },
    command(id) {
      const align = ALIGN_COMMANDS.indexOf(id);
      if (align >= 0) setPlacementValues(context, { align });
      else if (id === 'place.leader') setPlacementValues(context, { leader: !hasLeader() });
      else if (id === 'place.commitText') commit();
      else if (id === 'place.cancelText') drop();
    },
    pressed(id) {
      if (id === 'place.leader') return hasLeader();
      const align = ALIGN_COMMANDS.indexOf(id);
      return align < 0 ? undefined : ALIGN_COMMANDS[Number(values().align ?? 0)] === id;
    },
    // Text typed so far is placed when the user switches to another tool or view.
    dispose: commit,
  };
}

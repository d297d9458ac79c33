import type { PlanCanvasProps } from '../../../plans/canvas/planCanvasTypes';
import type { PlanPointer, PlanScene } from '../../../plans/planTypes';
import type { ArchicadEditor, EditHit } from '../editorTypes';
import { activeView, isPlanOrWorksheetView, liveWriteBlock } from '../store/readers';
import { dragTool } from '../tools/drag';
import { featureAt } from './selectionHandles';
import { editText, textAt } from './textEdits';

/** So near counts as on it. */
export const REACH_PX = 8;
const SCALE_WITHOUT_CANVAS = 20;

type CanvasActions = Required<Pick<PlanCanvasProps, 'onPick' | 'onDragStart' | 'onDoubleClickAt'>>;

/** What clicks and drags do on a drawing while no tool runs. `scene` is all that the view has. */
export function canvasActions(editor: ArchicadEditor, scene: () => PlanScene | null): CanvasActions {
  const { store, tools, areas } = editor;
  const state = () => store.getState();

  function isFreeToEdit(): boolean {
    const { tool, modifyTool, drawTool, live } = state();
    const isIdle = tool === 'arrow' && modifyTool === null && drawTool === null;
    return isIdle && liveWriteBlock(live) === null && isPlanOrWorksheetView(activeView(state()));
  }

  const reach = () => REACH_PX / (editor.canvas()?.view().scale ?? SCALE_WITHOUT_CANVAS);

  /** What of the selection is under the pointer, if it can be edited. */
  function featureUnder({ plan }: PlanPointer): EditHit | null {
    return isFreeToEdit() ? featureAt(state(), scene(), plan, reach()) : null;
  }

  return {
    onPick(id, additive, pointer) {
      const { tool, selected, inPlaceText, pick, setSelected } = state();
      // The click only ends the text.
      if (inPlaceText) return undefined;
      if (tool === 'marquee') return areas.begin(pointer);
      if (id === null) {
        if (additive || selected.length === 0) return areas.begin(pointer);
        setSelected([]);
      } else if (additive || !selected.includes(id)) {
        // A plain click on one of several keeps them together.
        pick(id, additive);
      }
      return undefined;
    },
    onDragStart(press) {
      if (state().inPlaceText) return true;
      if (!featureUnder(press)) return areas.dragStart(press);
      tools.start(dragTool(press));
      return state().modifyTool !== null;
    },
    onDoubleClickAt({ plan }) {
      const drawing = scene();
      if (!drawing || !isFreeToEdit() || state().inPlaceText) return;
      const text = textAt(editor, drawing, plan, reach());
      if (text) editText(editor, text);
    },
  };
}

import type { PlanCanvasProps } from '../../../plans/canvas/planCanvasTypes';
import type { PlanPointer, PlanScene } from '../../../plans/planTypes';
import type { ArchicadEditor, EditHit } from '../editorTypes';
import { activeView, isPlanOrWorksheetView, liveWriteBlock } from '../store/readers';
import { dragTool } from '../tools/drag';
import { featureAt } from './selectionHandles';

/** So near counts as on it. */
export const REACH_PX = 8;
const SCALE_WITHOUT_CANVAS = 20;

type CanvasActions = Required<Pick<PlanCanvasProps, 'onPick' | 'onDragStart'>>;

/** What clicks and drags do on a drawing while no tool runs. `scene` is all that the view has. */
export function canvasActions(editor: ArchicadEditor, scene: () => PlanScene | null): CanvasActions {
  const { store, tools, areas } = editor;
  const state = () => store.getState();

  function isFreeToEdit(): boolean {
    const { tool, modifyTool, drawTool, live } = state();
    const isIdle = tool === 'arrow' && modifyTool === null && drawTool === null;
    return isIdle && liveWriteBlock(live) === null && isPlanOrWorksheetView(activeView(state()));
  }

  /** What of the selection is under the pointer, if it can be edited. */
  function featureUnder({ plan }: PlanPointer): EditHit | null {
    const scale = editor.canvas()?.view().scale ?? SCALE_WITHOUT_CANVAS;
    return isFreeToEdit() ? featureAt(state(), scene(), plan, REACH_PX / scale) : null;
  }

  return {
    onPick(id, additive, pointer) {
      const { tool, selected, pick, setSelected } = state();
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
      if (!featureUnder(press)) return areas.dragStart(press);
      tools.start(dragTool(press));
      return state().modifyTool !== null;
    },
  };
}

import { toast } from 'sonner';
import { archicadPluginSupports } from '../../../../shared/cad/archicad/plugin';
import type { PlanCanvasProps } from '../../../plans/canvas/planCanvasTypes';
import type { PlanPointer, PlanScene } from '../../../plans/planTypes';
import { canvasScale } from '../../../plans/tools/canvasScale';
import type { ArchicadEditor, EditHit } from '../editorTypes';
import { combineMovements } from '../edits/optimisticEdits';
import { hitTestElement } from '../geometry/hits';
import { isHit } from '../picking/pickElementAt';
import { activeView, isPlanOrWorksheetView, liveWriteBlock } from '../store/readers';
import { dragTool } from '../tools/drag';
import { openPetPalette } from '../tools/nodes/petPaletteRows';
import { featureAt, shownElements } from './selectionHandles';
import { editText, textAt } from './textEdits';

/** Distance in px from a feature at which a click still hits it. */
export const REACH_PX = 8;

type CanvasActions = Required<Pick<PlanCanvasProps, 'onPick' | 'onDragStart' | 'onDoubleClickAt'>>;

/** Handles clicks and drags on a drawing while no tool is active. `scene` returns all that the view draws. */
export function canvasActions(editor: ArchicadEditor, scene: () => PlanScene | null): CanvasActions {
  const { store, tools, areas } = editor;
  const state = () => store.getState();

  function isFreeToEdit(): boolean {
    const { tool, modifyTool, drawTool, live } = state();
    const isIdle = tool === 'arrow' && modifyTool === null && drawTool === null;
    return isIdle && liveWriteBlock(live) === null && isPlanOrWorksheetView(activeView(state()));
  }

  const reach = () => REACH_PX / canvasScale(editor.canvas());

  /** Returns the selected feature under the pointer, if it can be edited. */
  function featureUnder({ plan }: PlanPointer): EditHit | null {
    return isFreeToEdit() ? featureAt(state(), scene(), plan, reach()) : null;
  }

  /** Whether the pointer is on an element that is drawn in its new position before the plan has it there. */
  function isOnMoving({ plan: point }: PlanPointer): boolean {
    const { sentMovements } = state();
    const drawing = scene();
    if (sentMovements.length === 0 || !drawing || !isPlanOrWorksheetView(activeView(state()))) return false;
    const elements = shownElements(state());
    const movements = sentMovements.map(({ movement }) => movement);
    const scale = canvasScale(editor.canvas());
    return combineMovements(movements, [...elements.values()]).some(({ ids, map }) =>
      drawing.hits.some((hit) => {
        if (!ids.has(hit.element)) return false;
        const rings = hit.rings.map((ring) => ring.map(map));
        return isHit({ ...hit, rings }, point, scale, elements.get(hit.element));
      }),
    );
  }

  /**
   * Selects a hole at the first click on it, if its element is the only selected one. Returns whether the
   * click was used.
   */
  function pickHole({ plan }: PlanPointer): boolean {
    const { selected, pickedHole, live } = state();
    const element = selected.length === 1 ? shownElements(state()).get(selected[0] ?? '') : undefined;
    const canChange =
      element?.type !== 'Zone' || archicadPluginSupports(live?.addon?.version, 'zoneRoofGeometry');
    const hit = element && canChange && isFreeToEdit() ? hitTestElement(element, plan, reach()) : null;
    const isHole = (hit?.kind === 'vertex' || hit?.kind === 'edge') && hit.contour > 0;
    const isPicked = isHole && pickedHole?.id === hit.id && pickedHole.contour === hit.contour;
    if (isPicked && element?.type === 'Mesh') return true;
    if (isHole && !isPicked) {
      const { id, contour } = hit;
      state().pickHole({ id, contour, at: hit.kind === 'vertex' ? hit.at : hit.a });
      return true;
    }
    if (pickedHole) state().pickHole(null);
    return false;
  }

  return {
    onPick(id, additive, pointer) {
      const { tool, selected, inPlaceText, pick, setSelected } = state();
      // This click only closes the text.
      if (inPlaceText) return undefined;
      if (tool === 'marquee') return areas.begin(pointer);
      // The click is meant for the moved element, not for what the plan has at this position.
      if (isOnMoving(pointer)) return undefined;
      if (!additive) {
        if (pickHole(pointer)) return undefined;
        const feature = featureUnder(pointer);
        if (feature) {
          openPetPalette(editor, feature, pointer, 'click');
          return undefined;
        }
      }
      if (id === null) {
        if (additive || selected.length === 0) return areas.begin(pointer);
        setSelected([]);
      } else if (additive || !selected.includes(id)) {
        // A plain click on one of several selected elements keeps the selection.
        pick(id, additive);
      }
      return undefined;
    },
    onDragStart(press) {
      if (state().inPlaceText) return true;
      if (state().tool === 'arrow' && isOnMoving(press)) {
        toast.message('An edit is still on its way to Archicad.');
        return true;
      }
      const feature = featureUnder(press);
      if (!feature) return areas.dragStart(press);
      // A node or an end of the only selected element moves alone. Any other drag moves the whole selection.
      const isNode = feature.kind === 'vertex' || feature.kind === 'end';
      if (isNode && state().selected.length === 1) return openPetPalette(editor, feature, press, 'drag');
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

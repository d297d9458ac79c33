import { toast } from 'sonner';
import { archicadPluginSupports } from '../../../../shared/cad/archicad/plugin';
import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import { pointDistance } from '../../../../shared/geometry/rings';
import type { PlanCanvasProps } from '../../../plans/canvas/planCanvasTypes';
import { hitsOf } from '../../../plans/draw/pieces';
import type { PlanPointer, PlanScene } from '../../../plans/planTypes';
import { canvasScale } from '../../../plans/tools/canvasScale';
import type { ArchicadEditor, EditHit } from '../editorTypes';
import { classifyOpeningMoves } from '../edits/openingSlides';
import { plannedChanges } from '../edits/optimisticEdits';
import { hitTestElement } from '../geometry/hits';
import { elementHotspots } from '../geometry/hotspots';
import { isHit } from '../picking/pickElementAt';
import {
  activeDatabaseId,
  activePlan,
  activeView,
  isPlanOrWorksheetView,
  liveWriteBlock,
} from '../store/readers';
import { dragTool } from '../tools/drag';
import { openPetPalette } from '../tools/nodes/petPaletteRows';
import { featureAt, paperMillimetre, shownElements } from './selectionHandles';
import { editText, textAt } from './textEdits';

/** Distance in px from a feature at which a click still hits it. */
export const REACH_PX = 8;

interface MovingElement {
  readonly element: PlanElement;
  /** Returns the new position of a point of the element. */
  readonly map: (point: PlanPoint) => PlanPoint;
}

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

  /**
   * Returns the elements under the pointer that are drawn in a new position before the plan has them there, the
   * smallest first.
   */
  function movingUnder({ plan: point }: PlanPointer): readonly MovingElement[] {
    const plan = activePlan(state());
    const drawing = scene();
    if (!plan || !drawing || !isPlanOrWorksheetView(activeView(state()))) return [];
    const elements = shownElements(state());
    const scale = canvasScale(editor.canvas());
    return plannedChanges(state(), plan, activeDatabaseId(state()))
      .moved.flatMap(({ ids, map }) =>
        [...ids].flatMap((id) => {
          const element = elements.get(id);
          const hit = hitsOf(drawing, id).find((before) => {
            const rings = before.rings.map((ring) => ring.map(map));
            return isHit({ ...before, rings }, point, scale, element);
          });
          return element && hit ? [{ element, map, area: hit.area }] : [];
        }),
      )
      .sort((a, b) => a.area - b.area);
  }

  /**
   * Whether the selection can be dragged on from an element that is still being moved. Nodes that are dragged
   * alone, doors that slide along their walls, and previews of copies still need its new position in the plan.
   */
  function canDragOn({ element, map }: MovingElement, { plan: point, alt }: PlanPointer): boolean {
    const plan = activePlan(state());
    if (!plan || alt || !isFreeToEdit()) return false;
    const { selected } = state();
    const { nodes } = elementHotspots(element, shownElements(state()), undefined, paperMillimetre(state()));
    const isOnNode =
      selected.length === 1 && nodes.some((node) => pointDistance(map(node), point) <= reach());
    return !isOnNode && classifyOpeningMoves(plan, selected).slides.length === 0;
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
      const moving = movingUnder(pointer)[0]?.element.guid;
      const picked = moving ?? id;
      if (!additive && !moving) {
        if (pickHole(pointer)) return undefined;
        const feature = featureUnder(pointer);
        if (feature) {
          openPetPalette(editor, feature, pointer, 'click');
          return undefined;
        }
      }
      if (picked === null) {
        if (additive || selected.length === 0) return areas.begin(pointer);
        setSelected([]);
      } else if (additive || !selected.includes(picked)) {
        // A plain click on one of several selected elements keeps the selection.
        pick(picked, additive);
      }
      return undefined;
    },
    onDragStart(press) {
      if (state().inPlaceText) return true;
      const { tool, selected } = state();
      const moving = movingUnder(press).find(({ element }) => selected.includes(element.guid));
      if (tool === 'arrow' && moving) {
        if (canDragOn(moving, press)) tools.start(dragTool(press));
        else toast.message('An edit is still on its way to Archicad.');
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

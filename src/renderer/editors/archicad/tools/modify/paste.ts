import { toast } from 'sonner';
import type { OpVector } from '../../../../../shared/cad/archicad/operations';
import type { PlanPoint } from '../../../../../shared/cad/plan';
import { countedNoun, fileNameOf } from '../../../../kit/text/text';
import { drawMovedElements } from '../../../../plans/draw/highlights';
import type { DrawingSurface } from '../../../../plans/draw/screen';
import type { PlanScene } from '../../../../plans/planTypes';
import type { ExtraSnap } from '../../../../plans/snap/snapTypes';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { crossShapes, drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import { sceneOfStory } from '../../canvas/useShownScene';
import type {
  ArchicadEditorState,
  ArchicadTool,
  ArchicadToolContext,
  ArchicadToolSpec,
  EditorClipboard,
} from '../../editorTypes';
import { checkOpeningPaste } from '../../edits/openingRules';
import { classifyOpeningMoves } from '../../edits/openingSlides';
import { withOwnedIds } from '../../geometry/openings';
import { roundCoord } from '../../geometry/points';
import { activeDatabaseId, activePlan, drawingScale } from '../../store/readers';
import { shownStory } from '../toolSession';
import { copiedElsewhere } from './lastCopy';
import { presentClipboard } from './presentClipboard';

/** Snap for elements from another story, which usually belong exactly above or below their original position. */
const SAME_PLACE = {
  kind: 'center',
  label: 'Same place as on the other story',
  firstWithin: 24,
} as const satisfies Partial<ExtraSnap>;

/** Length in CSS pixels of each arm of the cross that marks the original position. */
const CROSS = 12;

/** Places copied elements, or moves cut ones, to the clicked position. */
export const pasteTool: ArchicadToolSpec = {
  tool: 'paste',
  ribbonId: 'edit.paste',
  label: 'Paste',
  selectionFree: true,
  create: createPaste,
};

/** Returns why the clipboard can't be pasted into the active view, or null. */
function pasteRefusal(state: ArchicadEditorState): string | null {
  const { clipboard, src } = state;
  const other = copiedElsewhere(src);
  if (other !== null) {
    return `Your last copy was made in ${fileNameOf(other)}: Archicad copies between projects only with its own Copy and Paste.`;
  }
  if (!clipboard || clipboard.ids.length === 0) return 'Copy or cut elements first';
  const databaseId = clipboard.databaseId ?? null;
  if (databaseId === activeDatabaseId(state)) return null;
  const advice =
    databaseId === null
      ? 'Paste elements of a floor plan on a floor plan'
      : 'Paste what you copied in a worksheet back into that worksheet';
  return `${advice}: Archicad copies between windows only with its own Copy and Paste.`;
}

function createPaste(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  const { store, edits } = context;
  let cursor: PlanPoint | null = null;

  const offsetTo = ({ base }: EditorClipboard, { x, y }: PlanPoint): OpVector => [
    roundCoord(x - base.x),
    roundCoord(y - base.y),
    0,
  ];

  /** Returns undefined if the displayed story is the one that the elements come from. */
  function otherStory({ story }: EditorClipboard): number | undefined {
    const shown = shownStory(store.getState())?.index;
    return shown === story ? undefined : shown;
  }

  function refusalAt(clipboard: EditorClipboard, point: PlanPoint): string | null {
    const plan = activePlan(store.getState());
    const { ids, cut } = clipboard;
    if (!plan) return null;
    const moves = classifyOpeningMoves(plan, ids);
    return checkOpeningPaste(moves, offsetTo(clipboard, point), cut, otherStory(clipboard))?.refusal ?? null;
  }

  function paste(clipboard: EditorClipboard, point: PlanPoint): void {
    const { ids, cut } = clipboard;
    const floorIndex = otherStory(clipboard);
    const spec = {
      op: 'ac.paste' as const,
      by: offsetTo(clipboard, point),
      ...(cut && { cut }),
      ...(floorIndex !== undefined && { floorIndex }),
      label: `${cut ? 'Move' : 'Paste'} ${countedNoun(ids.length, 'element')}`,
    };
    void edits.runEdit(spec, ids);
  }

  function drawClipboard(
    surface: DrawingSurface,
    scene: PlanScene | null,
    clipboard: EditorClipboard,
    at: PlanPoint,
  ): void {
    const state = store.getState();
    const plan = activePlan(state);
    if (!plan) return;
    const [x, y] = offsetTo(clipboard, at);
    const copied = withOwnedIds(plan.elements, clipboard.ids);
    if (otherStory(clipboard) === undefined) {
      if (scene) drawMovedElements(surface, scene, copied, { x, y });
      return;
    }
    const elements = plan.elements.filter(({ guid }) => copied.has(guid));
    for (const story of new Set(elements.map((element) => element.story))) {
      const source = sceneOfStory(plan, state.hiddenLayers, story, drawingScale(state));
      const own = elements.filter((element) => element.story === story).map(({ guid }) => guid);
      drawMovedElements(surface, source, new Set(own), { x, y });
    }
    drawPreviewShapes(surface, crossShapes(clipboard.base, CROSS / surface.view.scale), 'place');
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start: () => pasteRefusal(store.getState()) ?? undefined,
    down({ point }) {
      const clipboard = presentClipboard(store.getState());
      if (!clipboard) return;
      const refusal = refusalAt(clipboard, point);
      if (refusal) {
        toast.message(refusal);
        return;
      }
      context.exit();
      paste(clipboard, point);
    },
    move({ point }) {
      cursor = point;
    },
    extraSnaps() {
      const clipboard = presentClipboard(store.getState());
      const isElsewhere = clipboard && otherStory(clipboard) !== undefined;
      return isElsewhere ? [{ ...clipboard.base, ...SAME_PLACE }] : [];
    },
    overlay(surface, scene) {
      const clipboard = presentClipboard(store.getState());
      if (clipboard && cursor) drawClipboard(surface, scene, clipboard, cursor);
    },
    ui() {
      const clipboard = presentClipboard(store.getState());
      const noun = countedNoun(clipboard?.ids.length ?? 0, 'element');
      return {
        phase: 'place',
        hint: `Paste ${noun}${clipboard?.cut ? ' (cut: they move)' : ''}: click where they go · Esc leaves`,
        warning: clipboard && cursor && refusalAt(clipboard, cursor),
      };
    },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId && pasteRefusal(state)) context.exit();
    },
  };
}

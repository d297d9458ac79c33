import type { OpPoint } from '../../../../../shared/cad/archicad/operations';
import type { PlanDocument, PlanElement } from '../../../../../shared/cad/plan';
import { drawMovedElements, drawTransformedElements } from '../../../../plans/draw/highlights';
import type { DrawingSurface } from '../../../../plans/draw/screen';
import type { PlanPointer, PlanScene } from '../../../../plans/planTypes';
import { replyOf } from '../../../kit/edits/outcome';
import type {
  ArchicadEditor,
  ArchicadEditorState,
  ArchicadToolContext,
  ArchicadToolSpec,
  CopyMode,
  EditSpec,
} from '../../editorTypes';
import { classifyOpeningMoves, type OpeningMoves, type OpeningOffsets } from '../../edits/openingSlides';
import { withOwnedIds } from '../../geometry/openings';
import { activePlan } from '../../store/readers';

/**
 * Maximum distance in px between a press and its release, or between two clicks, that count as one position.
 */
export const CLICK_PX = 4;
/** Distance in metres below which nothing is moved and a line has no direction. */
export const MIN_DISTANCE = 1e-4;

/** The elements that a tool works on: the selection at the time when the tool started. */
export interface HeldSelection {
  readonly ids: readonly string[];
  /** Returns the selected elements of the displayed story. */
  elements(): readonly PlanElement[];
  /**
   * Returns how the selected doors and windows can move. Cached for each plan, because tools call it with
   * every move of the pointer.
   */
  openingMoves(): OpeningMoves;
  /**
   * Creates copies one after another, because each one is added to the selection. Resolves after Archicad has
   * responded.
   */
  sendCopy(spec: EditSpec): Promise<void>;
  /** Ends the tool when the user selects something else. */
  onStoreChange(state: ArchicadEditorState, previous: ArchicadEditorState): void;
}

/** `isOneView`: whether the tool also ends when another view is shown. */
export function holdSelection(context: ArchicadToolContext, isOneView = false): HeldSelection {
  const { store, edits } = context;
  const ids = store.getState().selected;
  let kept: ReadonlySet<string> = new Set(ids);
  let sending: Promise<void> = Promise.resolve();
  let known: { readonly of: PlanDocument; readonly moves: OpeningMoves } | null = null;

  function keep(created: readonly string[]): void {
    const { selected, setSelected } = store.getState();
    if (!ids.every((id) => selected.includes(id))) return;
    kept = new Set([...kept, ...created]);
    setSelected([...new Set([...selected, ...created])]);
  }

  return {
    ids,
    elements: () => context.allStoryElements().filter(({ guid }) => ids.includes(guid)),
    openingMoves() {
      const plan = activePlan(store.getState());
      if (!plan) return { slides: [], free: ids, leaders: new Map(), refusal: null };
      if (known?.of !== plan) known = { of: plan, moves: classifyOpeningMoves(plan, ids) };
      return known.moves;
    },
    sendCopy(spec) {
      const send = async () => {
        const outcome = await edits.runEdit(spec, ids);
        keep(replyOf(outcome)?.created ?? []);
      };
      // A failed copy has already been reported, and must not block the next one.
      sending = sending.then(send).catch(() => {});
      return sending;
    },
    onStoreChange({ selected, activeViewId }, previous) {
      const isOurs =
        selected === previous.selected ||
        (selected.length >= ids.length && selected.every((id) => kept.has(id)));
      if (!isOurs || (isOneView && activeViewId !== previous.activeViewId)) context.exit();
    },
  };
}

/** Starts a tool with a click that has already been made. */
export function startAt(
  { tools }: Pick<ArchicadEditor, 'tools'>,
  tool: ArchicadToolSpec,
  click: PlanPointer,
): void {
  tools.start(tool);
  tools.handlers.down(click);
  tools.handlers.up(click);
}

/**
 * Returns the mode after a press. Pressing with Alt and Ctrl switches to multiple copies until the drag ends.
 */
export const copyModeAfter = (mode: CopyMode, { alt, ctrl }: Pick<PlanPointer, 'alt' | 'ctrl'>): CopyMode =>
  alt && ctrl ? 'multiple' : mode;

/** Draws elements, and everything attached to them, with their points transformed by `to`. */
export function drawGhost(
  surface: DrawingSurface,
  scene: PlanScene | null,
  { store }: ArchicadToolContext,
  ids: readonly string[],
  to: Parameters<typeof drawTransformedElements>[3],
): void {
  const plan = activePlan(store.getState());
  if (scene && plan) {
    drawTransformedElements(surface, scene, withOwnedIds(plan.elements, ids), to);
  }
}

/**
 * Draws each element moved by its offset. With `share`, only by this part of the offset, for copies in
 * between.
 */
export function drawMovedBy(
  surface: DrawingSurface,
  scene: PlanScene | null,
  offsets: OpeningOffsets,
  share = 1,
): void {
  if (!scene) return;
  const groups = new Map<OpPoint, Set<string>>();
  for (const [id, offset] of offsets) groups.set(offset, (groups.get(offset) ?? new Set()).add(id));
  for (const [[x, y], ids] of groups) {
    drawMovedElements(surface, scene, ids, { x: x * share, y: y * share });
  }
}

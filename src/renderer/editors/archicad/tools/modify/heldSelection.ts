import type { OpPoint } from '../../../../../shared/cad/archicad/operations';
import type { PlanDocument, PlanElement } from '../../../../../shared/cad/plan';
import { drawMovedElements, drawTransformedElements } from '../../../../plans/draw/highlights';
import type { PlanPointer } from '../../../../plans/planTypes';
import type { ToolOverlay } from '../../../../plans/tools/toolTypes';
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

/** A press and a release, or two clicks, so near each other mean the same place. */
export const CLICK_PX = 4;
/** Below it, nothing is moved and no line has a direction. */
export const SHORTEST = 1e-4;

/** What a tool works on: the selection as it was when the tool began. */
export interface HeldSelection {
  readonly ids: readonly string[];
  /** Those of them that lie on the story that is shown. */
  elements(): readonly PlanElement[];
  /** What its doors and windows can do. Worked out once for each plan, since tools ask with every move of the pointer. */
  openingMoves(): OpeningMoves;
  /** One copy after the other, since each joins the selection. Resolves once Archicad has answered, or refused. */
  sendCopy(spec: EditSpec): Promise<void>;
  /** Whoever selects something else has other plans. */
  onStoreChange(state: ArchicadEditorState, previous: ArchicadEditorState): void;
}

/** With `isOneView`, the tool ends as soon as another view is shown. */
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
    elements: () => context.storyElements().filter(({ guid }) => ids.includes(guid)),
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
      // A copy that failed has been told of, and must not hold up the next.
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

/** With a click that has been made already as the tool's first. */
export function startAt(
  { tools }: Pick<ArchicadEditor, 'tools'>,
  tool: ArchicadToolSpec,
  click: PlanPointer,
): void {
  tools.start(tool);
  tools.handlers.down(click);
  tools.handlers.up(click);
}

/** Switches for good to several copies when both keys are held at a press. */
export const copyModeAfter = (mode: CopyMode, { alt, ctrl }: Pick<PlanPointer, 'alt' | 'ctrl'>): CopyMode =>
  alt && ctrl ? 'multiple' : mode;

/** Draws elements, and all that goes along with them, where `to` puts their points. */
export function drawGhost(
  { store }: ArchicadToolContext,
  ids: readonly string[],
  to: Parameters<typeof drawTransformedElements>[3],
  { ctx, view, dpr, paper, scene }: ToolOverlay,
): void {
  const plan = activePlan(store.getState());
  if (scene && plan) {
    drawTransformedElements(ctx, scene, withOwnedIds(plan.elements, ids), to, view, dpr, paper);
  }
}

/** Draws each element as far from its place as it goes; `share` is for copies on the way there. */
export function drawWays(
  ways: OpeningOffsets,
  { ctx, view, dpr, paper, scene }: ToolOverlay,
  share = 1,
): void {
  if (!scene) return;
  const alike = new Map<OpPoint, Set<string>>();
  for (const [id, way] of ways) alike.set(way, (alike.get(way) ?? new Set()).add(id));
  for (const [[x, y], ids] of alike) {
    drawMovedElements(ctx, scene, ids, { x: x * share, y: y * share }, view, dpr, paper);
  }
}

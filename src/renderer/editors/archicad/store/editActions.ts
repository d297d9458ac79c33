import type { PlanDocument } from '../../../../shared/cad/plan';
import { covers, lacksChanges } from '../../../../shared/cad/revision';
import { without } from '../../kit/ids';
import type { ArchicadEditorActions, ArchicadEditorState, SentEdit } from '../editorTypes';
import { isMovement } from '../edits/operations';
import type { SetState } from './planActions';
import { holeFor } from './selectionActions';

/** Actions for edits in progress and for the tools that make them. */
export function editActions(set: SetState) {
  return {
    addSent: (edit) =>
      set(({ sent, selected, pickedHole }) => {
        const left = edit.spec.op === 'ac.delete' ? without(selected, edit.ids) : selected;
        return { sent: [...sent, edit], selected: left, pickedHole: holeFor(pickedHole, left) };
      }),
    settleSent: (id, { revisionAfter: until, created, failed }) =>
      set(({ sent, plan }) => ({
        sent: sent.flatMap((edit) => {
          if (edit.id !== id) return [edit];
          const refused = failed.map((each) => each.id);
          const ids = edit.spec.op === 'create' ? created : without(edit.ids, refused);
          const settled = { ...edit, ids, until };
          return ids.length === 0 || isShownIn(plan, settled) ? [] : [settled];
        }),
      })),
    dropSent: (id) => set(({ sent }) => ({ sent: sent.filter((edit) => edit.id !== id) })),
    setMoved: (moved) => set(() => ({ moved })),
    setPending: (pending) => set(() => ({ pending })),
    setUndo: (undo) => set(() => ({ undo })),
    noteDone: ({ undo, revisionAfter }) => set(() => ({ undo, revisionAfter })),
    setLastTransform: (lastTransform) => set(() => ({ lastTransform })),

    // Only one tool is active at a time. Starting one also switches the selection tool back to Arrow.
    setModifyTool: (modifyTool) =>
      set(() =>
        modifyTool === null
          ? { modifyTool, toolUi: null, petPalette: null }
          : { modifyTool, drawTool: null, tool: 'arrow' },
      ),
    setDrawTool: (drawTool) =>
      set(() =>
        drawTool === null
          ? { drawTool, toolUi: null, wandArmed: false }
          : { drawTool, modifyTool: null, tool: 'arrow', petPalette: null },
      ),
    setToolUi: (toolUi) => set(() => ({ toolUi })),
    setPetPalette: (petPalette) => set(() => ({ petPalette })),
    armWand: (wandArmed) => set(() => ({ wandArmed })),
    openInPlaceText: (inPlaceText) => set(() => ({ inPlaceText })),
    closeInPlaceText: (text) => set(({ inPlaceText }) => (inPlaceText === text ? { inPlaceText: null } : {})),
    setDrawSettings: (tool, settings) =>
      set(({ drawSettings }) => ({ drawSettings: { ...drawSettings, [tool]: settings } })),
    restoreDrawSettings: (kept) =>
      set(({ drawSettings }) => ({ drawSettings: { ...kept, ...drawSettings } })),
    setToolDefaults: (found) => set(({ toolDefaults }) => ({ toolDefaults: { ...toolDefaults, ...found } })),
    setAreaDraft: (areaDraft) => set(() => ({ areaDraft, boxPending: areaDraft !== null })),
  } satisfies Partial<ArchicadEditorActions>;
}

/** Whether the patch has arrived before the response. Elements of worksheets don't get patches. */
function isShownIn(plan: PlanDocument | null, { spec, ids, databaseId, until }: SentEdit): boolean {
  if (databaseId !== null) return false;
  const edited = new Set(ids);
  const isInPlan = plan?.elements.some(({ guid }) => edited.has(guid)) ?? false;
  if (spec.op === 'ac.delete') return !isInPlan;
  return isInPlan && (spec.op === 'create' || covers(plan?.revision, until));
}

/** Returns the sent edits that the plan still lacks after these elements were read at `revision`. */
export function editsMissingIn(
  sent: ArchicadEditorState['sent'],
  revision: string | null | undefined,
  read: ReadonlySet<string>,
): ArchicadEditorState['sent'] {
  const moved = new Set<string>();
  return sent.flatMap((edit) => {
    const { spec, ids, until } = edit;
    // Archicad carries out edits in order, and its response may arrive after the new data. So data of an
    // element is assumed to contain its first movement, but no later one.
    const isFirstMove = isMovement(spec) && !ids.some((id) => moved.has(id));
    for (const id of ids) moved.add(id);
    const isMissing =
      until === undefined ? !isFirstMove : spec.op !== 'create' && lacksChanges(revision, until);
    if (isMissing || !ids.some((id) => read.has(id))) return [edit];
    return until === undefined ? [{ ...edit, ids: [] }] : [];
  });
}

import { covers } from '../../../../shared/cad/revision';
import { withoutEnded } from '../../kit/ids';
import type { ArchicadEditorActions, EditGhost } from '../editorTypes';
import type { SetState } from './planActions';

/** Actions for edits in progress and for the tools that make them. */
export function editActions(set: SetState) {
  const changeGhost = (key: string, change: (ghost: EditGhost) => EditGhost | null) =>
    set(({ added }) => {
      const ghost = added.get(key);
      if (!ghost) return {};
      const changed = change(ghost);
      const next = new Map(added);
      if (changed) next.set(key, changed);
      else next.delete(key);
      return { added: next };
    });
  return {
    beginOp: (ids) => set(({ inflightIds }) => ({ inflightIds: [...inflightIds, ...ids] })),
    endOp: (ids) => set(({ inflightIds }) => ({ inflightIds: withoutEnded(inflightIds, ids) })),

    addGhost: (ghost) => set(({ added }) => ({ added: new Map(added).set(ghost.key, ghost) })),
    settleGhost: (key, created) =>
      set(({ added, plan }) => {
        const ghost = added.get(key);
        if (!ghost) return {};
        const next = new Map(added);
        const drawn = new Set(plan?.elements.map(({ guid }) => guid));
        if (created.length > 0 && created.every((id) => drawn.has(id))) next.delete(key);
        else next.set(key, { ...ghost, created, queued: false });
        return { added: next };
      }),
    dropGhost: (key) => changeGhost(key, () => null),
    setMoved: (moved) => set(() => ({ moved })),
    addSentMovement: (movement) =>
      set(({ sentMovements }) => ({ sentMovements: [...sentMovements, { movement, revision: null }] })),
    settleSentMovement: (movement, revision) =>
      set(({ sentMovements, plan }) => {
        // The patch may arrive before the response. Elements of worksheets don't get patches.
        const hasPatch =
          covers(plan?.revision, revision) && plan?.elements.some(({ guid }) => movement.ids.includes(guid));
        return {
          sentMovements: sentMovements.flatMap((sent) => {
            if (sent.movement !== movement) return [sent];
            return hasPatch ? [] : [{ movement, revision }];
          }),
        };
      }),
    dropSentMovement: (movement) =>
      set(({ sentMovements }) => ({
        sentMovements: sentMovements.filter((sent) => sent.movement !== movement),
      })),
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

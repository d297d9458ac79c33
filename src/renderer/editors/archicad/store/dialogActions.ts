import { without } from '../../kit/ids';
import type { ArchicadEditorActions, ArchicadEditorState } from '../editorTypes';
import type { SetState } from './planActions';

export const NOTHING_ENTERED: ArchicadEditorState['entered'] = {};

/** Actions for dialogs over the editor and panels beside the drawing. */
export function dialogActions(set: SetState) {
  return {
    openDialog: (dialog) => set(() => ({ dialog, entered: NOTHING_ENTERED })),
    closeDialog: () => set(() => ({ dialog: null, entered: NOTHING_ENTERED })),
    enter: (name, value) =>
      set(({ entered: { [name]: _old, ...others } }) => {
        const isEmpty = value === null || Object.keys(value).length === 0;
        return { entered: isEmpty ? others : { ...others, [name]: value } };
      }),

    openPanel: (command) =>
      set(({ panels }) => ({ panels: [...without(panels, [command]), command], panelToFocus: command })),
    raisePanel: (command) =>
      set(({ panels }) => ({ panels: [...without(panels, [command]), command], panelToFocus: null })),
    closePanel: (command) =>
      set(({ panels }) => ({ panels: without(panels, [command]), panelToFocus: null })),

    ask: (confirm) => set(() => ({ confirm })),
    closeQuestion: (question) => set(({ confirm }) => (confirm === question ? { confirm: null } : {})),
  } satisfies Partial<ArchicadEditorActions>;
}

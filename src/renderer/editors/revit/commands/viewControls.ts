import { toast } from 'sonner';
import type { RevitEditor } from '../editorTypes';
import { activeRevitView } from '../store/readers';

export interface ViewControl {
  readonly id: string;
  readonly label: string;
  /** Two letters that run the control. */
  readonly keys: string;
  readonly needsSelection?: boolean;
  run(editor: RevitEditor): void;
}

const ofSelection = (
  id: string,
  label: string,
  keys: string,
  change: (editor: RevitEditor) => void,
): ViewControl => ({
  id,
  label,
  keys,
  needsSelection: true,
  run(editor) {
    if (editor.store.getState().selected.length > 0) change(editor);
    else toast.message(`${label}: select elements first`);
  },
});

/** Controls that affect only the view in this tab, in the order of their menu. */
export const VIEW_CONTROLS: readonly ViewControl[] = [
  ofSelection('vcb.isolateCategory', 'Isolate Category', 'IC', ({ edits }) => edits.isolateCategory()),
  ofSelection('vcb.hideCategory', 'Hide Category', 'HC', ({ edits }) => edits.hideCategory()),
  ofSelection('vcb.isolateElement', 'Isolate Element', 'HI', ({ edits }) => edits.isolateElements()),
  ofSelection('vcb.hideElement', 'Hide Element', 'HH', ({ edits }) => edits.hideElements()),
  {
    id: 'vcb.reset',
    label: 'Reset Temporary Hide/Isolate',
    keys: 'HR',
    run: ({ edits }) => edits.resetOverrides(),
  },
  {
    id: 'vcb.reveal',
    label: 'Reveal Hidden Elements',
    keys: 'RH',
    run: ({ edits }) => edits.toggleReveal(),
  },
  { id: 'vcb.fit', label: 'Fit to view', keys: 'ZE', run: (editor) => shownDrawing(editor)?.fit() },
];

/** Returns the 3D model or the plan, whichever is active. */
const shownDrawing = ({ store, canvas, model }: RevitEditor) =>
  activeRevitView(store.getState())?.kind === '3d' ? model() : canvas();

import type { ComponentType } from 'react';
import { toast } from 'sonner';
import { readTyped } from '../../../kit/text/typedNumber';
import { openRenderPrompt } from '../../../models/render/RenderButton';
import type { RevitDialogProps, RevitEditor, RibbonItem } from '../editorTypes';
import { activeRevitView, storyOf, storyPlanView } from '../store/readers';
import { isDockShown, RevitLayoutStore } from '../uiPrefs';
import { selectByIds } from './elementIds';

/** Actions of ribbon commands that need more than one line. */

export const opens =
  (Dialog: ComponentType<RevitDialogProps>) =>
  ({ store }: RevitEditor): void =>
    store.getState().openDialog({ kind: 'own', Dialog });

/** Shared by the commands that show and hide the palettes. */
export const DOCK: Pick<RibbonItem, 'run' | 'isOn'> = {
  run: () => RevitLayoutStore.getState().toggleDock(),
  isOn: () => isDockShown(RevitLayoutStore.getState()),
};

export function takePointer({ store, tools }: RevitEditor): void {
  store.getState().setAreaSelect(false);
  tools.finish();
}

export function hideInView({ edits }: RevitEditor): void {
  edits.hideElements();
  toast.message(
    'Hidden in this tab only (Revit’s temporary hide); Reset in the view control bar brings it back.',
  );
}

export function openPlanView({ store }: RevitEditor): void {
  const state = store.getState();
  const { plan, openView } = state;
  const story =
    storyOf(plan, activeRevitView(state)?.story) ?? storyOf(plan, plan?.activeStory) ?? plan?.stories[0];
  if (story) openView(storyPlanView(story.index, plan));
}

export function closeInactiveViews({ store }: RevitEditor): void {
  const { openViews, closeView } = store.getState();
  const active = activeRevitView(store.getState());
  for (const view of openViews) if (view !== active) closeView(view.id);
}

export function renderView({ src, store }: RevitEditor): void {
  const { modelReady } = store.getState();
  if (modelReady && activeRevitView(store.getState())?.kind === '3d') openRenderPrompt(src);
  else toast.message('Switch to the 3D view and let it load to render it.');
}

export function askForIds({ store }: RevitEditor): void {
  store.getState().openDialog({
    kind: 'prompt',
    title: 'Select by ID',
    label: 'Element IDs',
    placeholder: '123456; 123457',
    okLabel: 'Select',
    hint: 'ElementIds separated by ; or ,',
    onOk: (text) => selectByIds(store, text),
  });
}

export function showNotesHint(): void {
  toast.message('Type the note in the box beside the selection, then Add.');
}

export function askForAngle({ store, edits }: RevitEditor): void {
  // The selection may change while the dialog is open, so the angle applies to the elements selected now.
  const { selected, openDialog } = store.getState();
  openDialog({
    kind: 'prompt',
    title: 'Rotate',
    label: 'Angle (°)',
    defaultValue: '90',
    isNumber: true,
    okLabel: 'Rotate',
    hint: 'Counter-clockwise about the centre of the selection, as Revit rotates by default.',
    onOk: (text) => {
      const angle = readTyped('angle', text);
      if (angle !== null) void edits.rotateSelection(angle, selected);
    },
  });
}

/** Undoes the last step of a sketch or stair if one is being drawn, otherwise the last change in Revit. */
export async function undoLast({ tools, edits }: Pick<RevitEditor, 'tools' | 'edits'>): Promise<void> {
  if (tools.pressed('place.undo') !== undefined) {
    tools.command('place.undo');
    return;
  }
  // Undo also cancels a line that is only half drawn.
  if (tools.active()?.anchor()) tools.escape();
  await edits.undo();
}

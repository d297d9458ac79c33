import { toast } from 'sonner';
import { fileNameOf } from '../../../kit/text/text';
import { addElementsToNextMessage } from '../../../plans/pins/annotations';
import { nextMessage } from '../../kit/annotationPins';
import type { RevitDocState, RevitDocStore, RevitEditor } from '../editorTypes';
import { revitElementSummary } from '../store/elementNames';
import { activeRevitView, revitElementsById, shownRevitElement, storyPlanView } from '../store/readers';

export async function copySelectedIds({ store }: RevitEditor): Promise<void> {
  const { selected } = store.getState();
  if (selected.length === 0) return;
  try {
    await navigator.clipboard.writeText(selected.join(';'));
    toast.success(
      selected.length === 1 ? `Copied element id ${selected[0]}` : `Copied ${selected.length} element ids`,
    );
  } catch {
    toast.error('Could not copy to the clipboard');
  }
}

/** Selects the elements that are on the plan and reports the ids that are not. */
export function selectByIds(store: RevitDocStore, text: string): void {
  const state = store.getState();
  const wanted = text.split(/[;,\s]+/).filter(Boolean);
  if (wanted.length === 0) return;
  const elements = revitElementsById(state.plan, activeRevitView(state)?.story);
  const found = wanted.filter((id) => elements.has(id));
  const missing = wanted.filter((id) => !elements.has(id)).join(', ');
  if (found.length > 0) {
    const { plan, openView, setSelected } = state;
    const story = elements.get(found[0] ?? '')?.story;
    const view = activeRevitView(state);
    if (view?.kind === 'plan' && story !== undefined && view.story !== story)
      openView(storyPlanView(story, plan));
    setSelected(found);
  }
  if (missing === '') return;
  toast.message(
    found.length > 0
      ? `${found.length} selected; not on the plan: ${missing}`
      : `No element with id ${missing} is on the plan`,
  );
}

/** Returns the description of an element that is sent to the chat. */
export const elementItem = (state: RevitDocState, id: string) =>
  revitElementSummary(shownRevitElement(state, id), id, state.plan?.stories ?? []);

/** Attaches the selected elements to the next message to the agent. */
export function askAboutSelection({ src, store }: RevitEditor): void {
  const state = store.getState();
  void addElementsToNextMessage(nextMessage, {
    model_path: src,
    model_name: fileNameOf(src),
    view: activeRevitView(state)?.kind === '3d' ? '3d' : 'plan',
    items: state.selected.map((id) => elementItem(state, id)),
  });
}

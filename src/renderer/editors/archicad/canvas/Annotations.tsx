import { useRef } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { useViewerContext } from '../../../app/tabs/viewer';
import { targetChat } from '../../../chat/client/nextMessage';
import { fileNameOf } from '../../../kit/text';
import { AnnotationPinsOverlay } from '../../../plans/pins/AnnotationPinsOverlay';
import { buildAnnotationAttachment, type ElementItem, type NewPin } from '../../../plans/pins/annotations';
import { annotationPins } from '../../kit/annotationPins';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { ArchicadEditorState } from '../editorTypes';
import { activeDatabaseId } from '../store/readers';
import { shownStory } from '../tools/toolSession';
import { shownElements } from './selectionHandles';

/** Lets people hand what is selected in a drawing, or in the 3D model, to the chat, with a note. */
export function Annotations({ view }: Pick<NewPin, 'view'>) {
  const { src, store, canvas, model, drawn } = useArchicad();
  const title = useViewerContext()?.title ?? fileNameOf(src);
  const chatId = useStore(ProjectsStore, ({ selectedChatId }) => selectedChatId);
  const story = useArchicadSelector((state) =>
    view === '3d' ? state.story3d : (shownStory(state)?.index ?? null),
  );
  const selected = useArchicadSelector((state) => state.selected);
  const isAtWork = useArchicadSelector(
    ({ modifyTool, drawTool, areaDraft, boxPending, inPlaceText }) =>
      (modifyTool ?? drawTool ?? areaDraft ?? inPlaceText) !== null || boxPending,
  );
  const isAdding = useRef(false);

  async function add(note: string): Promise<boolean> {
    const state = store.getState();
    if (isAdding.current || state.selected.length === 0) return false;
    isAdding.current = true;
    try {
      const pin: NewPin = { note, view, story, guids: state.selected };
      const chat = await targetChat();
      if (chat === null) return false;
      const attachment = buildAnnotationAttachment(pin, {
        ...{ modelPath: src, modelName: title },
        describe: (guid) => describe(state, guid),
        viewLabel: () => (view === '3d' ? modelLabel(state) : drawingLabel(state)),
      });
      const isAdded = annotationPins.getState().addAnnotationPin(chat, src, pin, attachment);
      if (isAdded) store.getState().setSelected([]);
      else toast.error('The note was not added, as the chat is not open. Open it and try again.');
      return isAdded;
    } finally {
      isAdding.current = false;
    }
  }

  return (
    <AnnotationPinsOverlay
      store={annotationPins}
      chatId={chatId}
      modelPath={src}
      subscribe={drawn.on}
      boundsOf={(guids) => (view === '3d' ? model() : canvas())?.screenBoundsOf(guids) ?? null}
      selected={isAtWork || (view === '2d' && story === null) ? NONE : selected}
      visible={(pin) => pin.view === view && (view === '3d' || pin.story === story)}
      onAdd={add}
      onClearSelection={() => store.getState().setSelected([])}
      autoFocus={false}
    />
  );
}

const NONE: readonly string[] = [];

function describe(state: ArchicadEditorState, id: string): ElementItem {
  const element = shownElements(state).get(id);
  const { zone, opening, object, type = null, story } = element ?? {};
  const name = element?.id || zone?.name || opening?.libPart || object?.libPart || null;
  const storey = state.plan?.stories.find(({ index }) => index === story)?.name ?? null;
  return { id, name, type, storey };
}

function modelLabel({ plan, story3d }: ArchicadEditorState): string {
  const story = plan?.stories.find(({ index }) => index === story3d);
  return `3D view, ${story3d === null ? 'all stories' : (story?.name ?? 'one story')}`;
}

function drawingLabel(state: ArchicadEditorState): string {
  return activeDatabaseId(state) === null ? `plan of ${shownStory(state)?.name ?? 'a story'}` : 'worksheet';
}

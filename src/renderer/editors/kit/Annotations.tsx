import { useRef } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { useViewerContext } from '../../app/tabs/viewer';
import { fileNameOf } from '../../kit/text/text';
import {
  AnnotationPinsOverlay,
  type AnnotationPinsOverlayProps,
} from '../../plans/pins/AnnotationPinsOverlay';
import { buildAnnotationAttachment, type ElementItem, type NewPin } from '../../plans/pins/annotations';
import { annotationPins, nextMessage } from './annotationPins';

export interface AnnotationsProps
  extends Pick<
      AnnotationPinsOverlayProps,
      'subscribe' | 'boundsOf' | 'selected' | 'onClearSelection' | 'taken'
    >,
    Pick<NewPin, 'view' | 'story'> {
  /** Path of the model. */
  readonly src: string;
  describe(guid: string): ElementItem;
  /** Returns a description of the current view for the message. */
  viewLabel(): string;
}

/**
 * Lets the user attach the selected elements to the next message, together with a note. Used in plans and in
 * the 3D view.
 */
export function Annotations({ src, view, story, describe, viewLabel, ...overlay }: AnnotationsProps) {
  const title = useViewerContext()?.title ?? fileNameOf(src);
  const chatId = useStore(ProjectsStore, ({ selectedChatId }) => selectedChatId);
  const isAdding = useRef(false);

  async function add(note: string): Promise<boolean> {
    const guids = overlay.selected;
    if (isAdding.current || guids.length === 0) return false;
    isAdding.current = true;
    try {
      const pin: NewPin = { note, view, story, guids };
      const chat = await nextMessage.ensureChatForAttachment();
      if (chat === null) return false;
      const model = { modelPath: src, modelName: title, describe, viewLabel };
      const attachment = buildAnnotationAttachment(pin, model);
      const isAdded = annotationPins.getState().addAnnotationPin(chat, src, pin, attachment);
      if (isAdded) overlay.onClearSelection();
      else toast.error('The note was not added, as the chat is not open. Open it and try again.');
      return isAdded;
    } finally {
      isAdding.current = false;
    }
  }

  return (
    <AnnotationPinsOverlay
      {...overlay}
      store={annotationPins}
      chatId={chatId}
      modelPath={src}
      visible={(pin) => pin.view === view && (view === '3d' || pin.story === story)}
      onAdd={add}
      autoFocus={false}
    />
  );
}

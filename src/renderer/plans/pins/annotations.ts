import { toast } from 'sonner';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Stop } from '../../../shared/lifecycle';
import type { ElementsAttachment } from '../../../shared/protocol/frames';
import { countLabel, extensionOf } from '../../kit/text/text';

/** Maximum number of elements that a message can name. */
export const MAX_ITEMS = 200;

export type ElementItem = ElementsAttachment['items'][number];

/** Elements of a model, attached to the message that the user is writing. */
export interface ElementsComposerAttachment {
  readonly id: string;
  readonly name: string;
  readonly local_path: string;
  readonly kind: 'elements';
  readonly size: null;
  readonly mime: null;
  readonly ext: string;
  readonly status: 'ready';
  readonly elements: ElementsAttachment;
}

/** The functions of the chat that model views need. */
export interface AttachmentChat {
  /**
   * Returns the open chat or creates one. Returns null if that fails, after showing the reason to the user.
   */
  ensureChatForAttachment(): Promise<string | null>;
  /**
   * Adds elements and shows their number. Returns false, without adding anything, if the chat is not open.
   */
  addElements(chatId: string, elements: ElementsAttachment): boolean;
  appendToComposer(
    chatId: string,
    content: { readonly text: string; readonly attachments: readonly ElementsComposerAttachment[] },
  ): boolean;
  setAnnotationNote(chatId: string, attachmentId: string, note: string): void;
  removeAttachment(chatId: string, attachmentId: string): void;
  hasAttachment(chatId: string, attachmentId: string): boolean;
  /** Adds a listener that is called whenever attachments may have changed. */
  subscribe(listener: () => void): Stop;
  /** Opens the chat panel. */
  show(): void;
}

/** Adds elements to the next message. Returns whether they were added. */
export async function addElementsToNextMessage(
  chat: AttachmentChat,
  elements: ElementsAttachment,
): Promise<boolean> {
  if (elements.items.length === 0) return false;
  const chatId = await chat.ensureChatForAttachment();
  if (chatId === null) return false;
  if (!chat.addElements(chatId, elements)) {
    toast.error('The elements were not added, because the chat is not open.');
    return false;
  }
  return true;
}

/** Elements with a note, marked in the view in which they were selected. */
export interface AnnotationPin {
  /** Also the id of the attachment. */
  readonly id: string;
  readonly chatId: string;
  readonly modelPath: string;
  /** Element ids as used by the view's selection. */
  readonly guids: readonly string[];
  readonly view: '2d' | '3d';
  /** Index of the story, or null for all stories. */
  readonly story: number | null;
  readonly note: string;
}

export type NewPin = Pick<AnnotationPin, 'guids' | 'view' | 'story' | 'note'>;

export function buildAnnotationAttachment(
  pin: NewPin,
  model: {
    readonly modelPath: string;
    readonly modelName: string;
    describe(guid: string): ElementItem;
    viewLabel(pin: NewPin): string;
  },
): ElementsComposerAttachment {
  const { modelPath, modelName } = model;
  const count = pin.guids.length;
  return {
    id: crypto.randomUUID(),
    name: `Annotation · ${count > MAX_ITEMS ? `${MAX_ITEMS} of ` : ''}${countLabel(count, 'element')}`,
    local_path: modelPath,
    kind: 'elements',
    size: null,
    mime: null,
    ext: extensionOf(modelPath),
    status: 'ready',
    elements: {
      model_path: modelPath,
      model_name: `${modelName}, annotation (${model.viewLabel(pin)})`,
      view: pin.view === '2d' ? 'plan' : '3d',
      items: pin.guids.slice(0, MAX_ITEMS).map((guid) => model.describe(guid)),
      note: pin.note.trim(),
    },
  };
}

export interface AnnotationPins {
  readonly pins: readonly AnnotationPin[];
  /** The pin whose note is being edited. */
  readonly editingId: string | null;
  /** Adds a pin and its attachment. Returns false if the chat did not accept them. */
  addAnnotationPin(
    chatId: string,
    modelPath: string,
    pin: NewPin,
    attachment: ElementsComposerAttachment,
  ): boolean;
  setEditingPin(id: string | null): void;
  saveAnnotationNote(id: string, note: string): void;
  removeAnnotationPin(id: string): void;
}

export type AnnotationPinStore = StoreApi<AnnotationPins>;

/**
 * Creates the store of a page. A pin is removed together with its attachment, at the latest when the message
 * is sent.
 */
export function createAnnotationPinStore(chat: AttachmentChat): AnnotationPinStore {
  const store = createStore<AnnotationPins>()((set, get) => {
    const pinOf = (wanted: string) => get().pins.find(({ id }) => id === wanted);
    const keep = (isKept: (pin: AnnotationPin) => boolean) => {
      const { pins, editingId } = get();
      const kept = pins.filter(isKept);
      if (kept.length === pins.length) return;
      set({ pins: kept, editingId: kept.some(({ id }) => id === editingId) ? editingId : null });
    };
    chat.subscribe(() => keep(({ chatId, id }) => chat.hasAttachment(chatId, id)));
    return {
      pins: [],
      editingId: null,

      addAnnotationPin(chatId, modelPath, pin, attachment) {
        if (!chat.appendToComposer(chatId, { text: '', attachments: [attachment] })) return false;
        chat.show();
        toast.success('Annotation added to the message');
        const { guids, view, story, note } = pin;
        const added = { id: attachment.id, chatId, modelPath, guids, view, story, note };
        set(({ pins }) => ({ pins: [...pins, added] }));
        return true;
      },

      setEditingPin(id) {
        if (get().editingId !== id) set({ editingId: id });
      },

      saveAnnotationNote(id, note) {
        const pin = pinOf(id);
        if (!pin) return;
        chat.setAnnotationNote(pin.chatId, id, note);
        set(({ pins }) => ({
          pins: pins.map((other) => (other.id === id ? { ...other, note } : other)),
          editingId: null,
        }));
      },

      removeAnnotationPin(id) {
        const pin = pinOf(id);
        if (!pin) return;
        chat.removeAttachment(pin.chatId, id);
        keep((other) => other !== pin);
      },
    };
  });
  return store;
}

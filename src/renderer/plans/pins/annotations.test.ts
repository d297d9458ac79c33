import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { Notice } from '../../../shared/lifecycle';
import {
  type AttachmentChat,
  addElementsToNextMessage,
  buildAnnotationAttachment,
  createAnnotationPinStore,
  type ElementsComposerAttachment,
} from './annotations';
import { notePosition, pinPosition } from './placement';

/** A message composer that accepts attachments while its chat is open. */
class Composer implements AttachmentChat {
  isOpen = true;
  attachments: readonly Pick<ElementsComposerAttachment, 'id' | 'elements'>[] = [];
  readonly #changed = new Notice();

  ensureChatForAttachment = async () => 'chat';
  subscribe = this.#changed.on;
  show = vi.fn();
  hasAttachment = (_chat: string, wanted: string) => this.attachments.some(({ id }) => id === wanted);

  addElements(_chat: string, elements: ElementsComposerAttachment['elements']) {
    return this.#set([...this.attachments, { id: 'elements', elements }]);
  }
  appendToComposer(_chat: string, content: { readonly attachments: readonly ElementsComposerAttachment[] }) {
    return this.#set([...this.attachments, ...content.attachments]);
  }
  setAnnotationNote(_chat: string, wanted: string, note: string) {
    this.#set(
      this.attachments.map((attachment) =>
        attachment.id === wanted ? { ...attachment, elements: { ...attachment.elements, note } } : attachment,
      ),
    );
  }
  removeAttachment(_chat: string, wanted: string) {
    this.#set(this.attachments.filter(({ id }) => id !== wanted));
  }
  send() {
    this.#set([]);
  }

  #set(attachments: Composer['attachments']): boolean {
    if (!this.isOpen) return false;
    this.attachments = attachments;
    this.#changed.emit();
    return true;
  }
}

const pin = (count: number) =>
  ({
    guids: Array.from({ length: count }, (_, at) => `${at}`),
    view: '2d',
    story: 0,
    note: ' Wider ',
  }) as const;
const model = {
  modelPath: '/House.PLN',
  modelName: 'House',
  describe: (id: string) => ({ id, name: null }),
  viewLabel: () => 'Ground floor',
};

let composer: Composer;
beforeEach(() => {
  composer = new Composer();
  vi.spyOn(toast, 'success').mockReturnValue('');
});

test('an annotation counts all elements and lists the first 200', () => {
  const attachment = buildAnnotationAttachment(pin(250), model);
  expect(attachment).toMatchObject({
    name: 'Annotation · 200 of 250 elements',
    ext: 'pln',
    elements: { model_name: 'House, annotation (Ground floor)', view: 'plan', note: 'Wider' },
  });
  expect(attachment.elements.items).toHaveLength(200);
});

test('a pin exists as long as its attachment is part of the unsent message', () => {
  const store = createAnnotationPinStore(composer);
  const { addAnnotationPin, saveAnnotationNote, setEditingPin, removeAnnotationPin } = store.getState();
  const first = buildAnnotationAttachment(pin(1), model);
  const second = buildAnnotationAttachment(pin(2), model);
  expect(addAnnotationPin('chat', '/House.PLN', pin(1), first)).toBe(true);
  expect(addAnnotationPin('chat', '/House.PLN', pin(2), second)).toBe(true);

  setEditingPin(first.id);
  saveAnnotationNote(first.id, 'Narrower');
  expect(composer.attachments[0]?.elements.note).toBe('Narrower');
  expect(store.getState()).toMatchObject({ editingId: null, pins: [{ note: 'Narrower' }, {}] });

  setEditingPin(first.id);
  removeAnnotationPin(second.id);
  expect(store.getState()).toMatchObject({ editingId: first.id, pins: [{ id: first.id }] });
  composer.send();
  expect(store.getState()).toMatchObject({ editingId: null, pins: [] });

  composer.isOpen = false;
  expect(addAnnotationPin('chat', '/House.PLN', pin(1), first)).toBe(false);
  expect(store.getState().pins).toEqual([]);
});

test('elements that a closed chat rejects are not reported as added', async () => {
  const complaint = vi.spyOn(toast, 'error').mockReturnValue('');
  const elements = {
    model_path: '',
    model_name: '',
    view: 'plan',
    items: [{ id: '1', name: null }],
  } as const;
  expect(await addElementsToNextMessage(composer, elements)).toBe(true);
  composer.isOpen = false;
  expect(await addElementsToNextMessage(composer, elements)).toBe(false);
  expect(complaint).toHaveBeenCalledOnce();
});

test('pins and notes stay within the view, and a note is placed above the elements if there is no space below', () => {
  const size = { width: 800, height: 600 };
  expect(pinPosition({ x0: 700, y0: 0, x1: 800, y1: 50 }, size)).toEqual({ x: 784, y: 16 });
  expect(notePosition({ x0: 300, y0: 100, x1: 500, y1: 200 }, size)).toEqual({
    left: 124,
    top: 214,
    width: 380,
  });
  expect(notePosition({ x0: 0, y0: 400, x1: 100, y1: 580 }, size)).toMatchObject({ left: 8, top: 346 });
  expect(notePosition({ x0: 0, y0: 0, x1: 800, y1: 600 }, size)).toMatchObject({ top: 552 });
  expect(notePosition(null, size)).toEqual({ left: 210, top: 552, width: 380 });
  // Toolbars cover the top and the bottom edge.
  const taken = { top: 40, bottom: 50 };
  expect(notePosition({ x0: 0, y0: 80, x1: 100, y1: 500 }, size, taken)).toMatchObject({ top: 502 });
  expect(notePosition({ x0: 0, y0: 120, x1: 100, y1: 500 }, size, taken)).toMatchObject({ top: 66 });
});

import { toast } from 'sonner';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { LayoutStore } from '../../app/layout/LayoutStore';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { ChatSessionStore } from '../../chat/client/ChatSessionStore';
import { fileNameOf } from '../../kit/text';
import type { ElementDescriptor } from '../../models/preparedModel';
import type { ModelView } from '../../models/viewer/modelView';
import { targetChat } from '../kit/targetChat';

const WITHOUT_PROJECT = 'Create a project to start a chat.';

type Mode = ModelView['mode'];

/** Names elements of the model in the next message. */
export async function addElementsToChat(
  { src = '', title }: DocumentTab,
  view: Mode,
  elements: readonly ElementDescriptor[],
): Promise<void> {
  const chatId = await targetChat(WITHOUT_PROJECT);
  if (chatId === null) return;
  const items = elements.map(({ id, name = null, type = null, storey = null }) => ({
    id,
    name,
    type,
    storey,
  }));
  ChatSessionStore.getState().addElementsAttachment(chatId, {
    model_path: src,
    model_name: title,
    view,
    items,
  });
  LayoutStore.getState().setRightOpen(true);
  const count = items.length === 1 ? '1 element' : `${items.length} elements`;
  toast.success(`${count} added to the next message`);
}

/** Attaches a picture of the view to the next message. */
export async function addCaptureToChat(src: string, view: Mode, capture: () => Promise<Blob>): Promise<void> {
  const chatId = await targetChat(WITHOUT_PROJECT);
  if (chatId === null) return;
  try {
    const picture = await capture();
    const name = captureName(src, view, new Date());
    const bytes = new Uint8Array(await picture.arrayBuffer());
    const { path, size } = await dolva.models.saveCapture({ chatId, name, bytes });
    const file = { path, name, kind: 'file', size, ext: 'png', mime: 'image/png' } as const;
    await ChatSessionStore.getState().addAttachments(chatId, [file]);
    LayoutStore.getState().setRightOpen(true);
    toast.success('View captured and attached to the next message');
  } catch (error) {
    toast.error(coreErrorMessage(error) || 'Could not capture the view');
  }
}

/** Such as "house-plan-090507.png". */
export function captureName(src: string, view: Mode, time: Date): string {
  const clock = time.toTimeString().slice(0, 8).replaceAll(':', '');
  return `${fileNameOf(src).replace(/\.[^.]*$/, '')}-${view}-${clock}.png`;
}

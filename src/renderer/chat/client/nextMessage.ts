import { toast } from 'sonner';
import type { ElementsAttachment, ExcerptAttachment } from '../../../shared/protocol/frames';
import { coreErrorMessage } from '../../app/backend/coreErrorMessage';
import { userErrorMessage } from '../../app/backend/userErrorMessage';
import { LayoutStore } from '../../app/layout/LayoutStore';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { fileNameOf } from '../../kit/text/text';
import { ChatSessionStore } from './ChatSessionStore';
import { EXCERPT_MAX_CHARS } from './session/composer/attachments';
import { replaceNewChat, startNewChat } from './startNewChat';

type ModelView = ElementsAttachment['view'];

const WITHOUT_PROJECT = 'Create a project to start a chat.';

/**
 * Returns the id of the selected chat or of a new one. Returns null and informs the user if no chat can be
 * created.
 */
export async function targetChat(withoutProject = WITHOUT_PROJECT): Promise<string | null> {
  const { selectedChatId, activeTabKey, defaultProjectId, select } = ProjectsStore.getState();
  if (selectedChatId) return selectedChatId;
  const projectId = defaultProjectId();
  if (!projectId) {
    toast.message(withoutProject);
    return null;
  }
  try {
    const chatId = await startNewChat(projectId);
    // The user may already have begun to write the message.
    if (activeTabKey !== null) replaceNewChat(activeTabKey, chatId);
    select(projectId, chatId);
    return chatId;
  } catch (error) {
    toast.error(userErrorMessage(error));
    return null;
  }
}

/** Adds a selected text to the next message. Returns whether it was added. */
export async function addSelectionToChat(sourcePath: string, excerpt: ExcerptAttachment): Promise<boolean> {
  const text = excerpt.text.trim();
  if (text === '') return false;
  const chatId = await targetChat('Open a project to start a chat.');
  if (chatId === null) return false;

  const taken = ChatSessionStore.getState().addExcerptAttachment(chatId, sourcePath, { ...excerpt, text });
  LayoutStore.getState().setRightOpen(true);
  if (!taken) toast.message('That text is already in the next message.');
  else if (text.length <= EXCERPT_MAX_CHARS) toast.success('Added to the next message');
  else toast.success(`Added the first ${EXCERPT_MAX_CHARS.toLocaleString()} characters to the next message`);
  return taken;
}

export interface NamedElement {
  readonly id: string;
  readonly name?: string;
  readonly type?: string;
  /** Name of the storey. */
  readonly storey?: string;
}

/** Adds elements of a model to the next message. */
export async function addElementsToChat(
  { src = '', title }: DocumentTab,
  view: ModelView,
  elements: readonly NamedElement[],
  withoutProject = WITHOUT_PROJECT,
): Promise<void> {
  const chatId = await targetChat(withoutProject);
  if (chatId === null) return;
  const items = elements.map(({ id, name = null, type = null, storey = null }) => ({
    id,
    name,
    type,
    storey,
  }));
  addElements(chatId, { model_path: src, model_name: title, view, items });
}

/**
 * Adds elements to the next message, and shows how many it had room for. Returns false if the chat is not
 * open.
 */
export function addElements(chatId: string, elements: ElementsAttachment): boolean {
  const { sessions, addElementsAttachment } = ChatSessionStore.getState();
  if (!sessions[chatId]) return false;
  const { length } = elements.items;
  const taken = addElementsAttachment(chatId, elements);
  LayoutStore.getState().setRightOpen(true);
  const count = length === 1 ? '1 element' : `${length.toLocaleString('en-US')} elements`;
  if (taken === length) toast.success(`${count} added to the next message`);
  else toast.warning(`Only ${taken} of ${count} can be in the next message.`);
  return true;
}

const CAPTURE_TEXTS = {
  withoutProject: WITHOUT_PROJECT,
  captured: 'View captured and attached to the next message',
  failed: 'Could not capture the view',
};

/** Attaches an image of a view to the next message. The file name contains `view`. */
export async function addCaptureToChat(
  src: string,
  view: string,
  capture: () => Promise<Blob>,
  texts = CAPTURE_TEXTS,
): Promise<void> {
  const chatId = await targetChat(texts.withoutProject);
  if (chatId === null) return;
  try {
    const picture = await capture();
    const name = captureName(src, view, new Date());
    const bytes = new Uint8Array(await picture.arrayBuffer());
    const { path, size } = await dolva.models.saveCapture({ chatId, name, bytes });
    const file = { path, name, kind: 'file', size, ext: 'png', mime: 'image/png' } as const;
    await ChatSessionStore.getState().addAttachments(chatId, [file]);
    LayoutStore.getState().setRightOpen(true);
    toast.success(texts.captured);
  } catch (error) {
    toast.error(coreErrorMessage(error) || texts.failed);
  }
}

/** Returns a name such as "house-plan-090507.png". */
function captureName(src: string, view: string, time: Date): string {
  const clock = time.toTimeString().slice(0, 8).replaceAll(':', '');
  return `${fileNameOf(src).replace(/\.[^.]*$/, '')}-${view}-${clock}.png`;
}

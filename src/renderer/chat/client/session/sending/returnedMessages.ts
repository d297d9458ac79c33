import type { ChatSession, ComposerAttachment, QueuedMessage } from '../../sessionTypes';
import { releasePreviews } from '../composer/previews';
import { composerOf, EMPTY_COMPOSER, unique } from '../sessionRecords';

/**
 * Puts a returned message above the text that the user has typed since, so that typing continues at the end.
 */
export function withReturned(session: ChatSession, returned: QueuedMessage): ChatSession {
  if (!session.draft.trim() && session.attachments.length === 0) {
    return { ...session, ...composerOf(returned) };
  }
  return {
    ...session,
    draft: [returned.message, session.draft].filter((text) => text.trim()).join('\n\n'),
    attachments: [...session.attachments, ...returned.attachments],
    commands: unique([...session.commands, ...returned.commands]),
    tools: {
      web_search: session.tools.web_search || returned.tools.web_search,
      computer_use: session.tools.computer_use || returned.tools.computer_use,
      image_generation: session.tools.image_generation || returned.tools.image_generation,
    },
  };
}

/** Removes a returned message from the composer, unless the user has changed its text. */
export function withoutReturned(session: ChatSession, returned: QueuedMessage): ChatSession {
  const { draft } = session;
  const beginning = returned.message && `${returned.message}\n\n`;
  const isAll = draft.trim() === returned.message;
  if (!isAll && !draft.startsWith(beginning)) return session;
  const isReturned = ({ id }: ComposerAttachment) =>
    returned.attachments.some((attachment) => attachment.id === id);
  releasePreviews(session.attachments.filter(isReturned));
  const attachments = session.attachments.filter((attachment) => !isReturned(attachment));
  if (isAll) return { ...session, ...EMPTY_COMPOSER, attachments };
  return { ...session, draft: draft.slice(beginning.length), attachments };
}

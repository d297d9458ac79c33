import { memo, useState } from 'react';
import { useStore } from 'zustand';
import type { ChatMessage } from '../../../../shared/protocol/frames';
import { AuthStore } from '../../../app/auth/AuthStore';
import { memberForUser, ProjectMembersStore } from '../../../app/projects/ProjectMembersStore';
import { Avatar } from '../../../kit/pictures/Avatar';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { AttachmentChip } from '../attachments/AttachmentChip';
import { openAttachment } from '../attachments/openAttachment';
import { CopyMessageButton } from './CopyMessageButton';
import { MessageText } from './MessageText';
import { mentionedFiles } from './mentions';
import { messagePreview } from './messagePreview';

export interface UserBubbleProps {
  readonly message: ChatMessage;
  readonly projectId: string | null;
}

export const UserBubble = memo(function UserBubble({ message, projectId }: UserBubbleProps) {
  const user = useStore(AuthStore, (state) => state.user);
  const member = useStore(
    ProjectMembersStore,
    ({ byProject, people }) =>
      memberForUser(byProject[projectId ?? ''], message.user_id) ?? people[message.user_id ?? ''],
  );
  const [whole, setWhole] = useState(false);
  const { content, attachments, user_id } = message;
  const own = !user_id || user_id === user?.id;
  const author = own ? user : member;
  const label = own ? 'You' : member?.full_name || member?.email || 'Teammate';
  const mentioned = mentionedFiles(content, attachments);
  const others = attachments.filter((attachment) => !mentioned.includes(attachment));
  const preview = messagePreview(content, mentioned);
  return (
    <article aria-label={label} className="flex justify-end gap-2.5">
      <div className="flex min-w-0 max-w-[92%] flex-col items-end gap-1.5 @[480px]:max-w-[85%]">
        {!own && <span className="text-ink-3 text-sm">{label}</span>}
        {others.length > 0 && (
          <div className="flex max-w-full flex-wrap justify-end gap-1.5">
            {others.map((attachment) => (
              <AttachmentChip
                key={`${attachment.kind} ${attachment.local_path} ${attachment.name}`}
                attachment={attachment}
                onOpen={() => openAttachment(attachment)}
              />
            ))}
          </div>
        )}
        {content.trim() && (
          <div className="relative max-w-full">
            <div className="selectable max-w-full whitespace-pre-wrap rounded-2xl rounded-br-sm bg-selected px-3.5 py-2 text-ink text-md leading-5.5 [overflow-wrap:anywhere]">
              <div {...contentLanguage}>
                <MessageText text={preview && !whole ? preview : content} files={mentioned} />
              </div>
              {preview && (
                <button
                  type="button"
                  aria-expanded={whole}
                  className="mt-1 block rounded-xs text-base text-ink-3 hover:text-ink"
                  onClick={() => setWhole(!whole)}
                >
                  {whole ? 'Show less' : 'Show all'}
                </button>
              )}
            </div>
            <CopyMessageButton text={content} end />
          </div>
        )}
      </div>
      <Avatar
        userId={user_id ?? user?.id}
        name={author?.full_name}
        email={author?.email}
        src={author?.avatar_url}
        title={label}
        size="sm"
        className="mt-1 hidden @[480px]:inline-flex"
      />
    </article>
  );
});

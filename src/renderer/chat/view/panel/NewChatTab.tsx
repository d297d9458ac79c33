import { useStore } from 'zustand';
import { AuthStore } from '../../../app/auth/AuthStore';
import { DolvaMark } from '../../../kit/logo/logo';
import { DropOverlay } from '../attachments/DropOverlay';
import { useChatDrop } from '../attachments/useChatDrop';
import { Composer } from '../composer/Composer';
import { hasContent } from '../composer/composerProps';
import { PlainRequests } from './PlainRequests';
import { useNewChatDraft } from './useNewChatDraft';

export interface NewChatTabProps {
  readonly projectId: string;
  readonly tabKey: string;
  readonly active: boolean;
}

export function greeting(fullName: string | null | undefined): string {
  const first = fullName?.trim().split(/\s+/)[0];
  return first ? `What are we building, ${first}?` : 'What are we building?';
}

/** A tab for a new chat, which is created when the first message is sent. */
export function NewChatTab({ projectId, tabKey, active }: NewChatTabProps) {
  const name = useStore(AuthStore, (state) => state.user?.full_name);
  const { composer, ask } = useNewChatDraft(projectId, tabKey);
  const { dragging, handlers } = useChatDrop(composer.onAddPaths);
  return (
    <div className="relative h-full overflow-y-auto" {...handlers}>
      <div className="mx-auto flex min-h-full max-w-190 flex-col justify-center px-3 pb-[12%]">
        <div className="mb-6 flex flex-col items-center gap-3 px-3 text-center">
          <DolvaMark size={34} draw />
          <h2 className="text-balance font-medium text-xl">{greeting(name)}</h2>
        </div>
        <Composer {...composer} autoFocus={active} />
        {!hasContent(composer) && (
          <PlainRequests projectId={projectId} disabled={composer.sending} onAsk={ask} />
        )}
      </div>
      {dragging && <DropOverlay />}
    </div>
  );
}

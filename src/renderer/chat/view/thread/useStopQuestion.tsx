import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import { ConfirmActionDialog } from '../../../kit/dialogs/ConfirmActionDialog';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { pageEnvironment } from '../../client/environment';
import { beginningOf, isOwnRun } from '../../client/runs/ownRuns';
import { useTeammateName } from '../run/useTeammateName';

interface StopQuestion {
  readonly runId: string;
  readonly stop: () => void;
}

/**
 * Returns a function for actions that stop the active run of a chat. If the run belongs to another member, the
 * action runs only after the user has confirmed that in the returned dialog, which closes when the run ends.
 */
export function useStopQuestion(
  chatId: string,
): readonly [ask: (stop: () => void) => void, dialog: ReactNode] {
  const [question, setQuestion] = useState<StopQuestion | null>(null);
  const [isOpen, setOpen] = useState(false);
  const isActive = useStore(
    ChatSessionStore,
    ({ sessions }) => sessions[chatId]?.activeRunId === question?.runId,
  );
  const name = useTeammateName(
    useStore(
      ChatSessionStore,
      ({ sessions }) => beginningOf(sessions[chatId]?.messages ?? [], question?.runId ?? '')?.user_id,
    ),
  );
  const ask = (stop: () => void) => {
    const run = ChatSessionStore.getState().activeRun(chatId);
    const messages = ChatSessionStore.getState().sessions[chatId]?.messages ?? [];
    if (!run || isOwnRun(messages, run.id, pageEnvironment.userId()) !== false) {
      stop();
      return;
    }
    setQuestion({ runId: run.id, stop });
    setOpen(true);
  };
  const dialog = (
    <ConfirmActionDialog
      open={isOpen && isActive}
      onOpenChange={setOpen}
      title={`Stop the work for ${name}?`}
      confirmLabel="Stop"
      destructive
      onConfirm={() => {
        // Another run may have begun just now.
        if (ChatSessionStore.getState().activeRun(chatId)?.id === question?.runId) question?.stop();
      }}
    />
  );
  return [ask, dialog];
}

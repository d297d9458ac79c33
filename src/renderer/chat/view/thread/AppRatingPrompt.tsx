import { ThumbsDown, ThumbsUp } from 'lucide-react';
import { useStore } from 'zustand';
import { APP_REQUESTS, FeedbackStore } from '../../../app/feedback/FeedbackStore';
import { ToolbarIconButton } from '../../../kit/toolbar';
import { ComposerStrip } from './ComposerStrip';

/** Asks for a rating after a number of requests, and again after the same number. */
export function AppRatingPrompt() {
  const due = useStore(FeedbackStore, ({ appRequests }) => appRequests >= APP_REQUESTS);
  if (!due) return null;
  const { rateApp, closeAppPrompt } = FeedbackStore.getState();
  return (
    <ComposerStrip text="How is Dolva working for you?" onClose={closeAppPrompt}>
      <ToolbarIconButton aria-label="Working well" title="Working well" onClick={() => rateApp('good')}>
        <ThumbsUp />
      </ToolbarIconButton>
      <ToolbarIconButton
        aria-label="Not working well"
        title="Not working well"
        onClick={() => rateApp('bad')}
      >
        <ThumbsDown />
      </ToolbarIconButton>
    </ComposerStrip>
  );
}

import { ThumbsDown, ThumbsUp } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { APP_REQUESTS, FeedbackStore } from '../../../app/feedback/FeedbackStore';
import { cn } from '../../../kit/cn';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';
import { ComposerStrip } from './ComposerStrip';

export interface AppRatingPromptProps {
  /** Whether the prompt may be visible, which it isn't while the agent works. */
  readonly allowed: boolean;
  readonly running: boolean;
}

/**
 * Asks for a rating after a number of requests, and again after the same number. The prompt takes its space when
 * the run before it starts, and the thread scrolls anyway. At the end of the run, it would move the answer.
 */
export function AppRatingPrompt({ allowed, running }: AppRatingPromptProps) {
  const requests = useStore(FeedbackStore, ({ appRequests }) => appRequests);
  const [hasSpace, setHasSpace] = useState(false);
  const due = allowed && requests >= APP_REQUESTS;
  // The run that has just started may be the last one before the prompt.
  const needsSpace = due || (requests > 0 && (hasSpace || (running && requests >= APP_REQUESTS - 1)));
  if (needsSpace !== hasSpace) setHasSpace(needsSpace);
  if (!needsSpace) return null;
  const { rateApp, closeAppPrompt } = FeedbackStore.getState();
  return (
    <div className={cn(!due && 'invisible')}>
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
    </div>
  );
}

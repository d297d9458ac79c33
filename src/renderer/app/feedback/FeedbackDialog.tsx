import { Check } from 'lucide-react';
import { useState } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import { cn } from '../../kit/cn';
import { GlassTextarea } from '../../kit/controls/Field';
import { GlassButton } from '../../kit/controls/GlassButton';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../kit/dialogs/Dialog';
import { isServiceLocal } from '../buildSettings';
import { FEEDBACK_NOTICES, feedbackCategoriesFor } from './categories';
import { FeedbackStore, type FeedbackTarget } from './FeedbackStore';

const FEEDBACK_DETAILS_LIMIT = 4000;

/** Asks for feedback about a response, a model viewer or the app. */
export function FeedbackDialog() {
  const target = useStore(FeedbackStore, (state) => state.target);
  const [sending, setSending] = useState(false);
  return (
    <Dialog
      open={target !== null}
      onOpenChange={(open) => !open && !sending && FeedbackStore.getState().close()}
    >
      <DialogContent className="sm:max-w-[560px]" onCloseAutoFocus={(event) => event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>Share feedback</DialogTitle>
          <DialogDescription className="sr-only">
            Pick what fits and add any details for the Dolva team.
          </DialogDescription>
        </DialogHeader>
        {target && (
          <FeedbackForm
            key={JSON.stringify(target)}
            target={target}
            sending={sending}
            onSending={setSending}
          />
        )}
      </DialogContent>
    </Dialog>
  );
}

interface FeedbackFormProps {
  readonly target: FeedbackTarget;
  readonly sending: boolean;
  readonly onSending: (sending: boolean) => void;
}

function FeedbackForm({ target, sending, onSending }: FeedbackFormProps) {
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [details, setDetails] = useState('');

  async function submit() {
    onSending(true);
    try {
      await FeedbackStore.getState().submit(chosen, details);
    } catch {
      toast.error('Could not send your feedback. Please try again.');
    } finally {
      onSending(false);
    }
  }

  return (
    <>
      <fieldset className="flex flex-wrap gap-2">
        <legend className="mb-2 text-ink-2">What is this about?</legend>
        {feedbackCategoriesFor(target).map(({ key, label }) => {
          const isChosen = chosen.includes(key);
          return (
            <button
              key={key}
              type="button"
              aria-pressed={isChosen}
              className={cn(
                'inline-flex h-7 items-center gap-1.5 rounded-full border px-3 transition-colors',
                isChosen
                  ? 'border-transparent bg-strong text-on-strong'
                  : 'border-line-strong hover:bg-hover',
              )}
              onClick={() => setChosen(isChosen ? chosen.filter((other) => other !== key) : [...chosen, key])}
            >
              {isChosen && <Check aria-hidden="true" className="size-3.5" />}
              {label}
            </button>
          );
        })}
      </fieldset>
      <GlassTextarea
        rows={5}
        aria-label="Details"
        placeholder="Share details (optional)"
        maxLength={FEEDBACK_DETAILS_LIMIT}
        className="min-h-30"
        value={details}
        onChange={(event) => setDetails(event.target.value)}
      />
      <DialogFooter className="items-center sm:justify-between">
        <p className="text-balance text-ink-3 text-sm">
          {isServiceLocal() ? 'Your feedback stays on this computer.' : FEEDBACK_NOTICES[target.source]}
        </p>
        <GlassButton
          size="sm"
          variant="primary"
          className="min-w-24"
          disabled={chosen.length === 0 && details.trim() === ''}
          busy={sending}
          onClick={() => void submit()}
        >
          Submit
        </GlassButton>
      </DialogFooter>
    </>
  );
}

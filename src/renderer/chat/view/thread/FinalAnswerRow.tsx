import { cn } from '../../../kit/cn';
import { AnswerText } from '../markdown/AnswerText';
import { stripCitations } from '../model/stripCitations';
import { CopyMessageButton } from './CopyMessageButton';
import { ResponseRating } from './ResponseRating';

export interface FinalAnswerRowProps {
  readonly chatId: string;
  readonly runId: string;
  readonly text: string;
  /** As much of it as the run's own rows don't show. */
  readonly shown: string;
  readonly failed: boolean;
}

/** What a run that broke off had said by then. */
export function FinalAnswerRow({ chatId, runId, text, shown, failed }: FinalAnswerRowProps) {
  if (!text) return null;
  return (
    // Without text of its own the button belongs to the rows above.
    <div className={cn('relative', !shown && '-mt-5')}>
      {shown && <AnswerText content={shown} />}
      {/* The reason stands above the run's steps, which may be far out of view. */}
      {failed && <p className="mt-2 text-sm text-danger">The answer breaks off here.</p>}
      <CopyMessageButton text={stripCitations(text)}>
        <ResponseRating chatId={chatId} response={{ run_id: runId }} />
      </CopyMessageButton>
    </div>
  );
}

import { cn } from '../../../kit/cn';
import { AnswerText } from '../markdown/AnswerText';
import { stripCitations } from '../model/stripCitations';
import { CopyMessageButton } from './CopyMessageButton';
import { ResponseRating } from './ResponseRating';

export interface FinalAnswerRowProps {
  readonly chatId: string;
  readonly runId: string;
  readonly text: string;
  /** The part of the text that the run's own rows don't show. */
  readonly shown: string;
  readonly failed: boolean;
}

/** Shows what a failed or stopped run had written until then. */
export function FinalAnswerRow({ chatId, runId, text, shown, failed }: FinalAnswerRowProps) {
  if (!text) return null;
  return (
    // Without text, the buttons belong to the rows above and move up to them.
    <div className={cn('relative', !shown && '-mt-5')}>
      {shown && <AnswerText content={shown} />}
      {/* The error message is above the run's steps and may be far out of view. */}
      {failed && <p className="mt-2 text-sm text-danger">The answer breaks off here.</p>}
      <CopyMessageButton text={stripCitations(text)}>
        <ResponseRating chatId={chatId} response={{ run_id: runId }} />
      </CopyMessageButton>
    </div>
  );
}

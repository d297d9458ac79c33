import { useState } from 'react';
import { useNow } from '../../../kit/useNow';
import type { QuestionStep } from '../../client/runTypes';
import { serviceNow } from '../../client/serviceClock';
import { formatTimeLeft, windowOf } from './timeLeft';

export interface AnswerWindowProps {
  readonly step: QuestionStep;
  readonly onHold?: () => void;
}

/** Shows how long the agent still waits for an answer, with a button that stops the timer. */
export function AnswerWindow({ step, onHold }: AnswerWindowProps) {
  const [shownAt] = useState(serviceNow);
  useNow(!step.held, 1000);

  if (step.held) return 'Timer stopped. Dolva waits for your answer.';
  const answerWindow = windowOf(step.windowMs);
  const left = Math.min(answerWindow, (step.askedAt ?? shownAt) + answerWindow - serviceNow());
  if (left <= 0) return 'Dolva is continuing on its own…';
  return (
    <>
      Dolva continues on its own in <span className="tabular-nums">{formatTimeLeft(left)}</span>
      {onHold && (
        <button
          type="button"
          className="ml-2 rounded-xs font-medium text-ink-2 hover:text-ink hover:underline"
          onClick={onHold}
        >
          Stop timer
        </button>
      )}
    </>
  );
}

import { memo, useRef } from 'react';
import { useStore } from 'zustand';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { isOpenGate } from '../../client/runs/gates';
import { isActiveRunStatus } from '../../client/runs/runStatus';
import type { GateStep } from '../../client/runTypes';
import type { StepContext } from '../run/stepContext';
import { ApprovalGate } from './ApprovalGate';
import { QuestionGate } from './QuestionGate';
import { SafetyCheckGate } from './SafetyCheckGate';
import { useFocusReturn } from './useFocusReturn';

export interface GateProps<Step extends GateStep> {
  readonly step: Step;
  /** Whether the run has ended, so that an answer is no longer needed. */
  readonly ended: boolean;
}

export interface GateCardProps {
  readonly step: GateStep;
  readonly ctx: StepContext;
}

/** A step at which the run waits for the user. */
export const GateCard = memo(function GateCard({ step, ctx }: GateCardProps) {
  const place = useRef<HTMLDivElement>(null);
  const ended = useStore(ChatSessionStore, ({ sessions }) => {
    const run = sessions[ctx.chatId]?.runs[ctx.runId];
    return run !== undefined && !isActiveRunStatus(run.status);
  });
  useFocusReturn(place, isOpenGate(step) && !ended);
  return (
    <div ref={place} className="contents">
      <Gate step={step} ctx={ctx} ended={ended} />
    </div>
  );
});

function Gate({ step, ctx: { chatId, runId }, ended }: GateCardProps & { readonly ended: boolean }) {
  const chats = ChatSessionStore.getState();
  switch (step.type) {
    case 'approval':
      return (
        <ApprovalGate
          step={step}
          ended={ended}
          onAnswer={(approved) => chats.respondApproval(chatId, runId, step.id, approved, step.source)}
        />
      );
    case 'safety_check':
      return (
        <SafetyCheckGate
          step={step}
          ended={ended}
          onAnswer={(approved) => chats.respondSafetyCheck(chatId, runId, step.id, approved)}
        />
      );
    case 'question':
      return (
        <QuestionGate
          step={step}
          ended={ended}
          onAnswer={({ answers, selections }) =>
            chats.answerQuestion(chatId, runId, step.id, answers, selections)
          }
          onHold={() => chats.holdQuestion(chatId, runId, step.id)}
          onUnsent={(text) => chats.appendToComposer(chatId, { text, attachments: [] })}
        />
      );
  }
}

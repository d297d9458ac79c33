import { CornerDownLeft } from 'lucide-react';
import { type KeyboardEvent, useId, useRef } from 'react';
import { useStore } from 'zustand';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { hasPurpose } from '../../client/runs/gates';
import type { ApprovalStep } from '../../client/runTypes';
import { ApprovalDetail } from './ApprovalDetail';
import { approvalTexts, needsDeliberateAnswer, permissionOf } from './approvalTexts';
import type { GateProps } from './GateCard';
import { GateActions, GateFrame, GateUnclear } from './GateFrame';
import { useGateFocus } from './useGateFocus';
import { visibleText } from './visibleText';

function outcomeOf(step: ApprovalStep): string {
  if (step.resolved === undefined) return 'Not answered';
  if (!step.resolved) return 'Declined';
  return step.auto ? 'Approved automatically' : 'Approved';
}

export interface ApprovalGateProps extends GateProps<ApprovalStep> {
  readonly onAnswer: (approved: boolean) => void;
}

export function ApprovalGate({ step, ended, onAnswer }: ApprovalGateProps) {
  const card = useRef<HTMLDivElement>(null);
  const detailId = useId();
  const platform = useStore(AppInfoStore, (state) => state.info?.platform ?? '');
  const waiting = step.resolved === undefined && !ended;
  const clear = hasPurpose(step);
  /** Whether the Enter key approves the request. */
  const isQuick = clear && !needsDeliberateAnswer(step.kind);
  useGateFocus(card, waiting && isQuick);

  const { heading, primary } = approvalTexts(step.kind, platform);
  const permission = permissionOf(step.kind);
  const accept = () => {
    if (!permission) onAnswer(true);
    // The core notices when the permission has been granted, and closes the request.
    else if (permission === 'accessibility' && platform !== 'win32')
      void dolva.permissions.openSettings(permission);
    else void dolva.permissions.prompt(permission);
  };
  const acceptOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.repeat || event.target !== event.currentTarget) return;
    event.preventDefault();
    accept();
  };
  return (
    <GateFrame
      ref={card}
      heading={heading}
      status={waiting ? null : outcomeOf(step)}
      done={!waiting}
      aria-describedby={detailId}
      // The card keeps the focus until the message box takes it.
      tabIndex={waiting ? 0 : -1}
      onKeyDown={waiting && isQuick ? acceptOnEnter : undefined}
      className="group/gate"
    >
      <div id={detailId}>
        {permission && <p className="selectable mt-1 text-ink-2">{step.detail}</p>}
        {step.purpose && (
          <p className="selectable mt-1 text-pretty text-ink">
            <span className="text-ink-2">In the agent’s words:</span> {visibleText(step.purpose)}
          </p>
        )}
        {!permission && step.detail && <ApprovalDetail text={step.detail} />}
        {waiting && !clear && <GateUnclear />}
      </div>
      {waiting && (
        <GateActions>
          <GlassButton size="sm" onClick={() => onAnswer(false)}>
            Decline
          </GlassButton>
          {clear && (
            <GlassButton
              size="sm"
              variant="primary"
              className="relative px-6.5"
              onClick={accept}
              onKeyDown={(event) => !isQuick && event.key === 'Enter' && event.preventDefault()}
            >
              {primary}
              {/* In the padding, because the card takes and loses the focus while the user reads or clicks. */}
              {isQuick && (
                <CornerDownLeft
                  aria-hidden="true"
                  className="size-3.5! invisible absolute right-2 opacity-70 group-focus/gate:visible"
                />
              )}
            </GlassButton>
          )}
        </GateActions>
      )}
    </GateFrame>
  );
}

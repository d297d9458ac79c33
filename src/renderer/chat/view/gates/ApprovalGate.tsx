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
  useGateFocus(card, waiting && clear && !needsDeliberateAnswer(step.kind));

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
      onKeyDown={waiting && clear ? acceptOnEnter : undefined}
      className="group/gate"
    >
      <div id={detailId}>
        {permission && <p className="selectable mt-1 text-ink-2">{step.detail}</p>}
        {!permission && step.detail && <ApprovalDetail text={step.detail} />}
        {waiting && !clear && <GateUnclear />}
      </div>
      {waiting && (
        <GateActions>
          <GlassButton size="sm" onClick={() => onAnswer(false)}>
            Decline
          </GlassButton>
          {clear && (
            <GlassButton size="sm" variant="primary" className="relative px-6.5" onClick={accept}>
              {primary}
              {/* In the padding, because the card takes and loses the focus while the user reads or clicks. */}
              <CornerDownLeft
                aria-hidden="true"
                className="size-3.5! invisible absolute right-2 opacity-70 group-focus/gate:visible"
              />
            </GlassButton>
          )}
        </GateActions>
      )}
    </GateFrame>
  );
}

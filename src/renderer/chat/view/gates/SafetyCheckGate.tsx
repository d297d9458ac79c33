import { useId } from 'react';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { hasPurpose } from '../../client/runs/gates';
import type { SafetyCheckStep } from '../../client/runTypes';
import type { GateProps } from './GateCard';
import { GateActions, GateFrame, GateUnclear } from './GateFrame';

function outcomeOf({ resolved }: SafetyCheckStep): string {
  if (resolved === undefined) return 'Not answered';
  return resolved ? 'Acknowledged' : 'Stopped';
}

export interface SafetyCheckGateProps extends GateProps<SafetyCheckStep> {
  readonly onAnswer: (approved: boolean) => void;
}

export function SafetyCheckGate({ step, ended, onAnswer }: SafetyCheckGateProps) {
  const waiting = step.resolved === undefined && !ended;
  const clear = hasPurpose(step);
  const detailId = useId();
  return (
    <GateFrame
      heading="Computer use safety check"
      status={waiting ? null : outcomeOf(step)}
      done={!waiting}
      aria-describedby={detailId}
    >
      <div id={detailId}>
        {waiting && clear && (
          <p className="mt-1 text-ink-2">
            The model flagged its next on-screen action. Review before Dolva continues.
          </p>
        )}
        <ul className="mt-2 flex flex-col gap-1.5 empty:hidden">
          {(clear ? step.checks : []).map((check) => (
            <li key={check.id} className="selectable text-ink-2 [overflow-wrap:anywhere]">
              <code className="mr-1.5 rounded-xs bg-warning-soft px-1.5 py-0.5 font-mono text-warning text-xs">
                {check.code}
              </code>
              {check.message}
            </li>
          ))}
        </ul>
        {waiting && !clear && <GateUnclear />}
      </div>
      {waiting && (
        <GateActions>
          <GlassButton size="sm" onClick={() => onAnswer(false)}>
            Stop
          </GlassButton>
          {clear && (
            <GlassButton size="sm" variant="primary" onClick={() => onAnswer(true)}>
              Approve
            </GlassButton>
          )}
        </GateActions>
      )}
    </GateFrame>
  );
}

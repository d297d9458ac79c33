import { RotateCcw } from 'lucide-react';
import type { PrepareResult } from '../../../shared/records/models';
import { OpenInAppButton, toOpenApp } from '../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { GlassButton } from '../../kit/controls/GlassButton';
import { EmptyState } from '../../kit/loading/states';

export interface PrepareBlockedPanelProps {
  readonly result: PrepareResult;
  readonly src: string;
  readonly onRetry: () => void;
}

/** Explains why a model can't be shown now, and what the user can do about it. */
export function PrepareBlockedPanel({ result, src, onRetry }: PrepareBlockedPanelProps) {
  return (
    <EmptyState
      title={<span className="selectable">{result.message ?? 'This model can’t be shown.'}</span>}
      action={
        <div className="flex gap-2">
          {!isHttpUrl(src) && <OpenInAppButton src={src} app={toOpenApp(result.app)} />}
          <GlassButton size="xs" onClick={onRetry}>
            <RotateCcw aria-hidden="true" /> Retry
          </GlassButton>
        </div>
      }
    />
  );
}

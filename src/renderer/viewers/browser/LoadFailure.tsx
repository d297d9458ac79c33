import { ExternalLink, FileX2, RotateCw } from 'lucide-react';
import type { ViewState } from '../../../shared/webViewWire';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { GlassButton } from '../../kit/controls/GlassButton';
import { EmptyState } from '../../kit/loading/states';
import { displayAddress } from './addresses';
import { openOutside } from './openOutside';

export interface LoadFailureProps {
  readonly failure: NonNullable<ViewState['failure']>;
  onRetry(): void;
}

/** Covers a web page that could not be loaded. */
export function LoadFailure({ failure: { address, reason }, onRetry }: LoadFailureProps) {
  return (
    <EmptyState
      icon={FileX2}
      title="This page couldn’t be loaded"
      className="absolute inset-0 bg-surface"
      action={
        <div className="flex gap-2">
          <GlassButton size="xs" variant="primary" onClick={onRetry}>
            <RotateCw aria-hidden="true" /> Try again
          </GlassButton>
          {isHttpUrl(address) && (
            <GlassButton size="xs" onClick={() => openOutside(address)}>
              <ExternalLink aria-hidden="true" /> Open in system browser
            </GlassButton>
          )}
        </div>
      }
    >
      <p className="selectable wrap-anywhere">{displayAddress(address)}</p>
      <p className="selectable mt-1 text-ink-3 text-sm">{reason}</p>
    </EmptyState>
  );
}

import { RotateCcw } from 'lucide-react';
import type { PrepareResult } from '../../../shared/records/models';
import { OpenInAppButton } from '../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import { GlassButton } from '../../kit/controls/GlassButton';
import { ErrorState } from '../../kit/loading/states';
import { PrepareBlockedPanel } from '../../models/viewer/PrepareBlockedPanel';

export interface HostStatePanelProps {
  readonly src: string;
  readonly app: 'archicad' | 'revit';
  readonly phase: 'loading' | 'blocked' | 'error' | 'ready';
  /** Message shown while the document loads. */
  readonly message: string;
  readonly hint?: string | null;
  /** Result that explains why the document can't be read. Used in the phase "blocked". */
  readonly prepared: PrepareResult | null;
  readonly error: string | null;
  /** Whether the user can cancel the current attempt and start again. */
  readonly isRestartable?: boolean;
  onRetry(): void;
}

/** Shown instead of a document while it is being loaded, or if loading failed. */
export function HostStatePanel(props: HostStatePanelProps) {
  const { src, app, phase, message, hint, prepared, error, isRestartable = false, onRetry } = props;
  const retry = (title?: string) => (
    <GlassButton size="xs" title={title} onClick={onRetry}>
      <RotateCcw aria-hidden="true" /> Retry
    </GlassButton>
  );
  switch (phase) {
    case 'loading':
      return (
        <div className="flex h-full flex-col items-center justify-center bg-canvas">
          <div>
            <ViewerStatePanel loading message={message} {...(hint && { hint })} />
          </div>
          {isRestartable && retry('Give up the current attempt and start again')}
        </div>
      );
    case 'blocked':
      return prepared && <PrepareBlockedPanel result={prepared} src={src} onRetry={onRetry} />;
    case 'error':
      return (
        <ErrorState
          title={error}
          action={
            <div className="flex gap-2">
              {!isHttpUrl(src) && <OpenInAppButton src={src} app={app} />}
              {retry()}
            </div>
          }
        />
      );
    case 'ready':
      return null;
  }
}

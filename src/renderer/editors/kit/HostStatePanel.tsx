import type { PrepareResult } from '../../../shared/records/models';
import { OpenInAppButton } from '../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import { RetryButton } from '../../kit/controls/RetryButton';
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
  switch (phase) {
    case 'loading':
      return (
        <div className="flex h-full flex-col items-center justify-center bg-canvas">
          <div>
            <ViewerStatePanel loading message={message} {...(hint && { hint })} />
          </div>
          {isRestartable && (
            <RetryButton title="Give up the current attempt and start again" onRetry={onRetry} />
          )}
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
              <RetryButton onRetry={onRetry} />
            </div>
          }
        />
      );
    case 'ready':
      return null;
  }
}

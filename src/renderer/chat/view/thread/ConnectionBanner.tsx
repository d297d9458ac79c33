import { GlassButton } from '../../../kit/controls/GlassButton';
import { useHasLasted } from '../../../kit/useHasLasted';
import type { ChatSocketStatus } from '../../client/sessionTypes';

/**
 * Time in ms before a lost connection is shown. The service requires a new connection for each new token,
 * which takes only a moment.
 */
const BRIEF_MS = 2000;

function bannerText(status: ChatSocketStatus, reason: string | undefined, resumeError: string | null) {
  switch (status) {
    case 'rejected':
      return reason ? `Connection refused: ${reason}` : 'Connection refused';
    case 'closed':
      return 'Disconnected from Dolva';
    case 'reconnecting':
      return 'Reconnecting to Dolva…';
    default:
      return resumeError ? 'Connection to Dolva' : null;
  }
}

export interface ConnectionBannerProps {
  readonly status: ChatSocketStatus;
  readonly reason?: string;
  readonly resumeError: string | null;
  readonly onReconnect: () => void;
}

export function ConnectionBanner({ status, reason, resumeError, onReconnect }: ConnectionBannerProps) {
  const isReconnecting = status === 'reconnecting';
  const isLong = useHasLasted(isReconnecting, BRIEF_MS);
  const text = bannerText(isReconnecting && !isLong ? 'open' : status, reason, resumeError);
  if (!text) return null;
  return (
    <div
      role="status"
      className="mb-2 flex flex-wrap items-center gap-x-2.5 gap-y-1 rounded-lg bg-warning-soft py-1 pr-1 pl-3 text-base text-warning"
    >
      <span className="min-w-0 flex-1 [overflow-wrap:anywhere]">{text}</span>
      <GlassButton size="xs" variant="ghost" className="text-current" onClick={onReconnect}>
        Reconnect
      </GlassButton>
      {resumeError && <span className="selectable basis-full pr-2 pb-1 text-sm">{resumeError}</span>}
    </div>
  );
}

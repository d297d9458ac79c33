import { useEffect, useState } from 'react';
import type { LiveState } from '../../../shared/cad/live';
import { openAppName, openInApp } from '../../app/files/OpenInAppButton';
import { AwayNote } from './AwayNote';

/**
 * Maximum time in ms for which "Opening" is shown, since large models take long to open. Afterwards the
 * problem is shown again.
 */
const OPENING_MS = 120_000;

export interface HostAwayProps {
  readonly src: string;
  readonly app: 'archicad' | 'revit';
  readonly live: (LiveState & { readonly document: 'open' | 'closed' }) | null;
  /** Says how old the drawing is and why there is no newer one; null while it is current. */
  readonly staleNote: string | null;
  /** Called when the user reloads a document that is open but not connected. */
  onRefresh(): void;
}

/**
 * Bar above a drawing that explains why it is not current. If the document is no longer open in its program,
 * the bar offers to open it.
 */
export function HostAway({ src, app, live, staleNote, onRefresh }: HostAwayProps) {
  const [isOpening, setOpening] = useState(false);
  const isAway = live?.state === 'offline';
  useEffect(() => {
    if (!isAway) setOpening(false);
  }, [isAway]);
  useEffect(() => {
    if (!isOpening) return;
    const timer = setTimeout(() => setOpening(false), OPENING_MS);
    return () => clearTimeout(timer);
  }, [isOpening]);

  if (!isAway) return staleNote && <AwayNote text={staleNote} />;
  const name = openAppName(src, app);
  if (isOpening) return <AwayNote text={`Opening in ${name}…`} />;
  const mend =
    live.document === 'open'
      ? { label: 'Refresh', onClick: onRefresh }
      : {
          label: `Open in ${name}`,
          onClick() {
            setOpening(true);
            void openInApp(src, app);
          },
        };
  return <AwayNote text={[live.message, staleNote].filter(Boolean).join(' ')} mend={mend} />;
}

import { useEffect, useState } from 'react';
import type { LiveState } from '../../../shared/cad/live';
import { openAppName, openInApp } from '../../app/files/OpenInAppButton';
import { AwayNote } from './AwayNote';

/** A large model takes as long to open; then whoever waits is told again what is wrong. */
const OPENING_MS = 120_000;

export interface HostAwayProps {
  readonly src: string;
  readonly app: 'archicad' | 'revit';
  readonly live: (LiveState & { readonly document: 'open' | 'closed' }) | null;
  /** Which state is shown, and why a newer one isn't there; null while the drawing is current. */
  readonly behind: string | null;
  /** For a program that has the document open, but can't be followed. */
  onRefresh(): void;
}

/** Says above a drawing why it isn't as in its program. If the document isn't open there any more, it can be opened. */
export function HostAway({ src, app, live, behind, onRefresh }: HostAwayProps) {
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

  if (!isAway) return behind && <AwayNote text={behind} />;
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
  return <AwayNote text={[live.message, behind].filter(Boolean).join(' ')} mend={mend} />;
}

import type { ReactNode } from 'react';
import { useRhinoState } from '../editorContext';
import { RhinoPanelHint, RhinoPanelTitle } from '../sidebar/kit/frame';

export interface LivePanelProps {
  readonly title: string;
  /** Data reported by Rhino. Null until it has responded; requests are repeated meanwhile. */
  readonly data: unknown;
  readonly children: ReactNode;
}

/** A panel whose data is available only from a running Rhino. */
export function LivePanel({ title, data, children }: LivePanelProps) {
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  return (
    <>
      <RhinoPanelTitle>{title}</RhinoPanelTitle>
      {!isLive && <RhinoPanelHint>Open this model in Rhino to see this.</RhinoPanelHint>}
      {isLive && data === null && <RhinoPanelHint>Waiting for Rhino to answer…</RhinoPanelHint>}
      {isLive && children}
    </>
  );
}

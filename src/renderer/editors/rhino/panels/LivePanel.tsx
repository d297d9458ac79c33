import type { ReactNode } from 'react';
import { useRhinoState } from '../editorContext';
import { RhinoPanelHint, RhinoPanelTitle } from '../sidebar/kit/frame';

export interface LivePanelProps {
  readonly title: string;
  /** What Rhino tells for it; null while there is no answer, for which it is asked again and again. */
  readonly data: unknown;
  readonly children: ReactNode;
}

/** A panel of what only a running Rhino tells. */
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

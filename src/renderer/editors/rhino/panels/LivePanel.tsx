import type { ReactNode } from 'react';
import { useRhinoState } from '../editorContext';
import { RhinoPanelHint, RhinoPanelTitle } from '../sidebar/kit/frame';

export interface LivePanelProps {
  readonly title: string;
  readonly children: ReactNode;
}

/** A panel of what only a running Rhino tells. */
export function LivePanel({ title, children }: LivePanelProps) {
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  return (
    <>
      <RhinoPanelTitle>{title}</RhinoPanelTitle>
      {isLive ? children : <RhinoPanelHint>Open this model in Rhino to see this.</RhinoPanelHint>}
    </>
  );
}

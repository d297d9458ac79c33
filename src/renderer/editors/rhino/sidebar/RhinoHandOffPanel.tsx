import type { RhinoShowRequest } from '../../../../shared/cad/rhino/link';
import { useRhino, useRhinoState } from '../editorContext';
import { RhinoButton, RhinoPanelHint, RhinoPanelTitle } from './kit/frame';

/** A button that opens Rhino for tasks that are possible only there. */
export function OpenInRhino({ target }: { readonly target: RhinoShowRequest }) {
  const { src } = useRhino();
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  return (
    <div className="px-2 py-1">
      <RhinoButton disabled={!isLive} onClick={() => void dolva.rhino.show(src, target).catch(() => {})}>
        Open in Rhino
      </RhinoButton>
    </div>
  );
}

export interface RhinoHandOffPanelProps {
  readonly title: string;
  readonly what: string;
  readonly target: RhinoShowRequest;
}

export const RhinoHandOffPanel = ({ title, what, target }: RhinoHandOffPanelProps) => (
  <>
    <RhinoPanelTitle>{title}</RhinoPanelTitle>
    <RhinoPanelHint>{what}</RhinoPanelHint>
    <OpenInRhino target={target} />
  </>
);

import { HostStatePanel } from '../../kit/HostStatePanel';
import { useArchicad, useArchicadSelector } from '../editorContext';

/** In place of a plan that is being read or could not be. */
export function EditorStatePanel() {
  const { src, retry } = useArchicad();
  const phase = useArchicadSelector((state) => state.phase);
  const prepared = useArchicadSelector((state) => state.prepared);
  const error = useArchicadSelector((state) => state.error);
  const line = useArchicadSelector(({ progressLines }) => progressLines.at(-1));
  const hint = useArchicadSelector((state) => state.progressHint);
  return (
    <HostStatePanel
      {...{ src, phase, prepared, error, hint }}
      app="archicad"
      message={line ?? 'Reading the floor plan from Archicad…'}
      onRetry={retry}
    />
  );
}

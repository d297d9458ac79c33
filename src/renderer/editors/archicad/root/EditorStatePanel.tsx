import { HostStatePanel } from '../../kit/HostStatePanel';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { useReadingProgress } from './readingProgress';

/** Shown instead of the plan while it is being read or if reading has failed. */
export function EditorStatePanel() {
  const { src, retry } = useArchicad();
  const phase = useArchicadSelector((state) => state.phase);
  const prepared = useArchicadSelector((state) => state.prepared);
  const error = useArchicadSelector((state) => state.error);
  const { message, hint = null } = useReadingProgress();
  return (
    <HostStatePanel
      {...{ src, phase, prepared, error, hint }}
      app="archicad"
      message={message ?? 'Reading the floor plan from Archicad…'}
      onRetry={retry}
    />
  );
}

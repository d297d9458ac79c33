import { RotateCcw } from 'lucide-react';
import { OpenInAppButton } from '../../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { ViewerStatePanel } from '../../../app/tabs/ViewerStatePanel';
import { GlassButton } from '../../../kit/GlassButton';
import { ErrorState } from '../../../kit/states';
import { PrepareBlockedPanel } from '../../../models/viewer/PrepareBlockedPanel';
import { useArchicad, useArchicadSelector } from '../editorContext';

/** In place of a plan that is being read or could not be. */
export function EditorStatePanel() {
  const { src, retry } = useArchicad();
  const phase = useArchicadSelector((state) => state.phase);
  const prepared = useArchicadSelector((state) => state.prepared);
  const error = useArchicadSelector((state) => state.error);
  const line = useArchicadSelector(({ progressLines }) => progressLines.at(-1));
  const hint = useArchicadSelector((state) => state.progressHint);
  if (phase === 'loading') {
    const message = line ?? 'Reading the floor plan from Archicad…';
    return <ViewerStatePanel loading message={message} {...(hint && { hint })} />;
  }
  if (phase === 'blocked' && prepared) {
    return <PrepareBlockedPanel result={prepared} src={src} onRetry={retry} />;
  }
  if (phase !== 'error') return null;
  return (
    <ErrorState
      title={<span className="selectable">{error}</span>}
      action={
        <div className="flex gap-2">
          {!isHttpUrl(src) && <OpenInAppButton src={src} app="archicad" />}
          <GlassButton size="xs" onClick={retry}>
            <RotateCcw aria-hidden="true" /> Retry
          </GlassButton>
        </div>
      }
    />
  );
}

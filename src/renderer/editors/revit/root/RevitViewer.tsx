import { RotateCw } from 'lucide-react';
import { useRef } from 'react';
import { OpenInAppButton } from '../../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import type { ViewerProps } from '../../../app/tabs/viewer';
import { GlassButton } from '../../../kit/GlassButton';
import { ErrorState } from '../../../kit/states';
import { ViewerFrame } from '../../../kit/toolbar';
import { PrepareBlockedPanel } from '../../../models/viewer/PrepareBlockedPanel';
import { RevitDockLayout } from '../chrome/RevitDockLayout';
import { useRevitKeys } from '../commands/keys';
import { RevitEditorContext, useRevit, useRevitEditor } from '../editorContext';
import { RevitOptionsBar } from '../options/RevitOptionsBar';
import { RevitViewPane } from '../pane/RevitViewPane';
import { revitEditors } from './editors';
import { RevitStrip } from './RevitStrip';

/** A model that is open in a running Revit, to look at and to work on. */
export function RevitViewer({ tab }: ViewerProps) {
  const editor = revitEditors.of(tab.id);
  const frame = useRef<HTMLDivElement>(null);
  useRevitKeys(frame, editor);
  return (
    <RevitEditorContext value={editor}>
      <div ref={frame} className="contents">
        <Screen />
      </div>
    </RevitEditorContext>
  );
}

function Screen() {
  const { src, retry } = useRevitEditor();
  const phase = useRevit((state) => state.phase);
  const prepared = useRevit((state) => state.prepared);
  const error = useRevit((state) => state.error);
  if (phase === 'blocked' && prepared) {
    return (
      <ViewerFrame>
        <PrepareBlockedPanel result={prepared} src={src} onRetry={retry} />
      </ViewerFrame>
    );
  }
  if (phase === 'error') {
    return (
      <ViewerFrame>
        <ErrorState
          title={<span className="selectable">{error}</span>}
          action={
            <div className="flex gap-2">
              {!isHttpUrl(src) && <OpenInAppButton src={src} app="revit" />}
              <GlassButton size="xs" onClick={retry}>
                <RotateCw aria-hidden="true" /> Retry
              </GlassButton>
            </div>
          }
        />
      </ViewerFrame>
    );
  }
  return <RevitDockLayout strip={<RevitStrip />} options={<RevitOptionsBar />} drawing={<RevitViewPane />} />;
}

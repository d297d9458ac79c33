import { useRef } from 'react';
import type { ViewerProps } from '../../../app/tabs/viewer';
import { ViewerFrame } from '../../../kit/controls/toolbar';
import { HostStatePanel } from '../../kit/HostStatePanel';
import { RevitViewPane } from '../canvas/RevitViewPane';
import { ProjectButtons } from '../chrome/ProjectButtons';
import { RevitDockLayout } from '../chrome/RevitDockLayout';
import { useRevitKeys } from '../commands/keys';
import { RevitEditorContext, useRevit, useRevitEditor } from '../editorContext';
import { RevitOptionsBar } from '../options/RevitOptionsBar';
import { revitEditors } from './editors';

/** Editor for a model that is open in Revit. */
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
  if (phase === 'error' || (phase === 'blocked' && prepared)) {
    return (
      <ViewerFrame>
        <HostStatePanel {...{ src, phase, prepared, error }} app="revit" message="" onRetry={retry} />
      </ViewerFrame>
    );
  }
  return (
    <RevitDockLayout strip={<ProjectButtons />} options={<RevitOptionsBar />} drawing={<RevitViewPane />} />
  );
}

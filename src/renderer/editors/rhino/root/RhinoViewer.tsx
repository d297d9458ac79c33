import { useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { ViewerProps } from '../../../app/tabs/viewer';
import { cn } from '../../../kit/cn';
import { useTabKeys } from '../../../kit/commands/keys';
import { ViewerFrame } from '../../../kit/controls/toolbar';
import { ModelStatePanel } from '../../../models/viewer/ModelStatePanel';
import { RhinoViewportSurface } from '../canvas/RhinoViewportSurface';
import { RhinoConnectionBanner } from '../chrome/RhinoConnectionBanner';
import { RhinoToolbar } from '../chrome/RhinoToolbar';
import { BARS } from '../chrome/table';
import { onRhinoKey } from '../commands/keys';
import { RhinoStoreContext, useRhinoState } from '../editorContext';
import type { RhinoBar } from '../editorTypes';
import { isSameUnit } from '../scene/frame';
import { type RhinoTabEditor, rhinoEditors } from './editors';

/**
 * Shows a Rhino document. If it is open in Rhino, it can be edited here; otherwise the saved file is shown.
 */
export function RhinoViewer({ tab }: ViewerProps) {
  const editor = rhinoEditors.of(tab.id);
  const frame = useRef<HTMLDivElement>(null);
  useTabKeys(frame, (event) => onRhinoKey(editor, event));
  const isReady = useStore(editor.load, ({ state }) => state.phase === 'ready');
  useEffect(() => {
    if (isReady) editor.selectWanted(tab.data);
  }, [editor, isReady, tab.data]);

  return (
    <RhinoStoreContext value={editor}>
      <ViewerFrame ref={frame} className="@container/rhino">
        <RhinoToolbar editor={editor} tab={tab} />
        <RhinoConnectionBanner opened={editor.opened} />
        <AgentNote />
        <WarningNote editor={editor} />
        <Bars dock="top" />
        <div className="flex min-h-0 flex-1">
          <div data-drawing className="relative min-w-0 flex-1">
            <RhinoViewportSurface editor={editor} />
            <DocumentStatePanel editor={editor} />
          </div>
          <Bars dock="right" />
        </div>
        <Bars dock="bottom" />
      </ViewerFrame>
    </RhinoStoreContext>
  );
}

const Bars = ({ dock }: Pick<RhinoBar, 'dock'>) =>
  BARS.filter((bar) => bar.dock === dock).map(({ id, Component }) => <Component key={id} />);

function AgentNote() {
  const isBusy = useRhinoState(({ live }) => live?.agentBusy === true);
  if (!isBusy) return null;
  return (
    <p role="status" className="shrink-0 border-b bg-hover px-3 py-1 text-ink-2 text-sm">
      Dolva is working in this model.
    </p>
  );
}

function WarningNote({ editor }: { readonly editor: RhinoTabEditor }) {
  const warning = useStore(editor.load, (load) => load.warning);
  if (!warning) return null;
  return (
    <p
      role="status"
      title={warning}
      className="shrink-0 truncate border-b bg-warning-soft px-3 py-1 text-sm text-warning"
    >
      {warning}
    </p>
  );
}

/**
 * Covers the views until the document is loaded, and if it can't be shown. While the document is read again,
 * its last version stays visible, and the user can continue to draw in it.
 */
function DocumentStatePanel({ editor }: { readonly editor: RhinoTabEditor }) {
  const load = useStore(editor.load, ({ state }) => state);
  const error = useRhinoState((state) => state.error);
  const unit = useRhinoState(({ catalog }) => catalog?.unit_scale_m);
  const state = error === null || load.phase === 'error' ? load : ({ phase: 'error', error } as const);
  // An empty document also counts as ready, so that the user can draw in it.
  if (state.phase === 'ready') return null;
  const isStuck = state.phase === 'error' || state.phase === 'blocked';
  const drawn = editor.drawn();
  const isReadAgain = !isStuck && drawn !== null;
  // A point would be placed elsewhere in Rhino than where the user sees it.
  const isInOtherUnit = drawn && unit && !isSameUnit(drawn.frame.scale, unit);
  return (
    <div
      className={cn(
        'absolute inset-0 z-20',
        !isStuck && !isInOtherUnit && 'pointer-events-none',
        // The progress is shown below the titles of the views.
        isReadAgain ? 'top-6' : 'bg-canvas',
      )}
    >
      <ModelStatePanel
        src={editor.src}
        state={state}
        hasEarlier={isReadAgain}
        onRetry={editor.reload}
        onLoadAnyway={editor.reload}
      />
    </div>
  );
}

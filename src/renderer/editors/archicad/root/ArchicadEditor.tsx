import { useEffect, useRef, useState } from 'react';
import type { ViewerProps } from '../../../app/tabs/viewer';
import { cn } from '../../../kit/cn';
import { stalePlanNote } from '../../kit/followPlan';
import { HostAway } from '../../kit/HostAway';
import { HostStatePanel } from '../../kit/HostStatePanel';
import { DrawingLayer } from '../canvas/DrawingLayer';
import { DrawingNotes } from '../canvas/DrawingNotes';
import { HoverInfo } from '../canvas/HoverInfo';
import { ModelLayer } from '../canvas/ModelLayer';
import { StoryPicker3D } from '../canvas/StoryPicker3D';
import { CanvasNotice } from '../chrome/CanvasNotice';
import { EditorFrame } from '../chrome/EditorFrame';
import { StatusLine } from '../chrome/StatusLine';
import { useEditorKeys } from '../commands/keys';
import { OpenDialogs } from '../dialogs/OpenDialogs';
import { ArchicadEditorContext, useArchicad, useArchicadSelector } from '../editorContext';
import { activeView } from '../store/readers';
import { PetPalette } from '../tools/nodes/PetPalette';
import { type ArchicadTabEditor, archicadEditors } from './editors';
import { useReadingProgress } from './readingProgress';

/** Editor for a project that is open in a running Archicad. */
export function ArchicadEditor({ tab }: ViewerProps) {
  const editor = archicadEditors.of(tab.id);
  const frame = useRef<HTMLDivElement>(null);
  useEditorKeys(frame, editor);
  return (
    <ArchicadEditorContext value={editor}>
      <EditorFrame
        ref={frame}
        drawing={
          <>
            <ProjectAway />
            <DrawingArea editor={editor} />
          </>
        }
        statusLine={<StatusLine />}
      />
    </ArchicadEditorContext>
  );
}

function ProjectAway() {
  const { src, refresh } = useArchicad();
  const live = useArchicadSelector((state) => state.live);
  const staleNote = useArchicadSelector(stalePlanNote);
  const isReady = useArchicadSelector(({ phase }) => phase === 'ready');
  return (
    isReady && <HostAway {...{ src, live, staleNote }} app="archicad" onRefresh={() => void refresh()} />
  );
}

function DrawingArea({ editor }: { readonly editor: ArchicadTabEditor }) {
  const isReady = useArchicadSelector(({ phase, plan }) => phase === 'ready' && plan !== null);
  const is3d = useArchicadSelector((state) => activeView(state)?.kind === '3d');
  const viewId = useArchicadSelector((state) => activeView(state)?.id);
  // Exporting the model blocks Archicad for a while, so it is only loaded when the user opens the 3D view. It
  // then stays loaded.
  const [hasModel, setHasModel] = useState(is3d);
  if (is3d && !hasModel) setHasModel(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a selection box belongs to one view.
  useEffect(() => editor.canvas()?.cancelBox(), [editor, viewId]);
  return (
    <div data-drawing className="relative min-h-0 flex-1 bg-canvas">
      {isReady && (
        <div inert={is3d} className={cn('absolute inset-0', is3d && 'invisible')}>
          <DrawingLayer editor={editor} />
          <HoverInfo />
        </div>
      )}
      <div className="absolute inset-0 empty:hidden">
        <EditorStatePanel />
      </div>
      {hasModel && (
        <div inert={!is3d} className={cn('absolute inset-0', !is3d && 'invisible')}>
          <ModelLayer isShown={is3d} />
        </div>
      )}
      {is3d && <StoryPicker3D />}
      {isReady && <DrawingNotes />}
      <PetPalette />
      <OpenDialogs />
      <CanvasNotice />
    </div>
  );
}

/** Shown instead of the plan while it is being read or if reading has failed. */
function EditorStatePanel() {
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

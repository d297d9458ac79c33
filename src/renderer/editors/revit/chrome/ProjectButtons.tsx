import { Camera, Maximize, RefreshCw } from 'lucide-react';
import { addCaptureToChat } from '../../../chat/client/nextMessage';
import { cn } from '../../../kit/cn';
import { ToolbarTool } from '../../../kit/controls/toolbar';
import { RenderButton } from '../../../models/render/RenderButton';
import { OpenInProgram } from '../../kit/OpenInProgram';
import { useRevit, useRevitEditor } from '../editorContext';
import type { RevitEditor } from '../editorTypes';
import { activeRevitView } from '../store/readers';

/** Returns the plan, 3D model or image that is active. */
function shownIn({ store, canvas, model, picture }: RevitEditor) {
  const kind = activeRevitView(store.getState())?.kind;
  return kind === '3d' ? model() : kind === 'image' ? picture() : canvas();
}

/** Attaches an image of the active view to the next message. */
function captureRevitView(editor: RevitEditor): void {
  const title = activeRevitView(editor.store.getState())?.title ?? 'view';
  void addCaptureToChat(editor.src, title.replace(/[^a-z\d]+/gi, '-'), async () => {
    const drawing = shownIn(editor);
    if (!drawing) throw new Error('Nothing to capture yet');
    return drawing.capturePng();
  });
}

/** Commands for the tab as a whole, shown at the end of the ribbon. */
export function ProjectButtons() {
  const editor = useRevitEditor();
  const { src, model, refresh } = editor;
  const isLoading = useRevit(({ phase }) => phase === 'loading');
  const isRefreshing = useRevit((state) => state.refreshing);
  const hasPlan = useRevit(({ plan }) => plan !== null);
  const hasModel = useRevit((state) => state.modelReady);
  const is3d = useRevit((state) => activeRevitView(state)?.kind === '3d');

  async function capture3d(): Promise<Blob> {
    const shown = model();
    if (!shown) throw new Error('The 3D view is not ready');
    return shown.captureForRender();
  }

  return (
    <div className="flex shrink-0 items-center gap-0.5 px-1">
      <ToolbarTool
        label={isRefreshing ? 'Refreshing from Revit…' : 'Refresh from Revit'}
        disabled={isRefreshing || isLoading}
        onClick={() => void refresh()}
      >
        <RefreshCw aria-hidden="true" className={cn(isRefreshing && 'animate-spin')} />
      </ToolbarTool>
      <ToolbarTool label="Fit to view (ZE)" disabled={!hasPlan} onClick={() => shownIn(editor)?.fit()}>
        <Maximize aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool
        label="Capture view and attach it to the next message"
        disabled={!hasPlan}
        onClick={() => captureRevitView(editor)}
      >
        <Camera aria-hidden="true" />
      </ToolbarTool>
      <span className={cn('flex', !is3d && '@max-[820px]/editor:hidden')}>
        <RenderButton
          src={src}
          view="3D view"
          capture={capture3d}
          disabled={!is3d || !hasModel}
          disabledReason={is3d ? 'The 3D model is not loaded' : 'Switch to the 3D view to render it'}
        />
      </span>
      <OpenInProgram
        src={src}
        app="revit"
        icon="@min-[820px]/editor:hidden"
        button="ml-1.5 @max-[820px]/editor:hidden"
      />
    </div>
  );
}

import { Camera } from 'lucide-react';
import { addCaptureToChat } from '../../../chat/client/nextMessage';
import { cn } from '../../../kit/cn';
import { ToolbarTool } from '../../../kit/controls/toolbar';
import { RenderButton } from '../../../models/render/RenderButton';
import { OpenInProgram } from '../../kit/OpenInProgram';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { activeView, viewName } from '../store/readers';
import { RefreshIcon } from './icons/controls';

/** Buttons at the end of the menu bar for the tab, such as refresh and capture. */
export function ProjectButtons() {
  const { src, store, canvas, model, refresh } = useArchicad();
  const isLoading = useArchicadSelector(({ phase }) => phase === 'loading');
  const isRefreshing = useArchicadSelector((state) => state.refreshing);
  const hasPlan = useArchicadSelector(({ plan }) => plan !== null);
  const is3d = useArchicadSelector((state) => activeView(state)?.kind === '3d');
  const hasModel = useArchicadSelector((state) => state.modelReady);
  const story = useArchicadSelector(({ plan, story3d }) =>
    plan?.stories.find(({ index }) => index === story3d),
  );

  async function capture(): Promise<Blob> {
    const drawing = model() ?? canvas();
    if (!drawing) throw new Error('Nothing to capture yet');
    return drawing.capturePng();
  }

  async function captureForRender(): Promise<Blob> {
    const shown = model();
    if (!shown) throw new Error('The 3D view is not ready');
    return shown.captureForRender();
  }

  function captureForChat(): void {
    const state = store.getState();
    const view = activeView(state);
    const name = view?.kind === '3d' ? '3d' : view ? viewName(view, state.plan) : 'view';
    void addCaptureToChat(src, name.replace(/[^a-z\d]+/gi, '-'), capture);
  }

  return (
    <div className="flex shrink-0 items-center gap-0.5 [&_button]:h-6">
      <ToolbarTool
        label={isRefreshing ? 'Refreshing from Archicad…' : 'Refresh from Archicad'}
        disabled={isRefreshing || isLoading}
        className="w-6"
        onClick={() => void refresh()}
      >
        <RefreshIcon className={cn(isRefreshing && 'animate-spin')} />
      </ToolbarTool>
      <ToolbarTool
        label="Capture the view and attach it to the next message"
        disabled={!hasPlan || (is3d && !hasModel)}
        className="w-6"
        onClick={captureForChat}
      >
        <Camera aria-hidden="true" />
      </ToolbarTool>
      <span className={cn('flex', !is3d && '@max-[820px]/editor:hidden')}>
        <RenderButton
          src={src}
          view={`3D view, ${story?.name ?? 'all stories'}`}
          capture={captureForRender}
          disabled={!is3d || !hasModel}
          disabledReason={is3d ? 'The 3D model is not loaded' : 'Switch to the 3D window to render it'}
        />
      </span>
      <OpenInProgram
        src={src}
        app="archicad"
        icon="w-6 @min-[820px]/editor:hidden"
        button="ml-1.5 @max-[820px]/editor:hidden"
      />
    </div>
  );
}

import { Camera, ExternalLink } from 'lucide-react';
import { OpenInAppButton, openInApp } from '../../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { addCaptureToChat } from '../../../chat/client/nextMessage';
import { cn } from '../../../kit/cn';
import { ToolbarTool } from '../../../kit/toolbar';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { activeView, viewName } from '../store/readers';
import { RefreshIcon } from './icons/controls';

/** What concerns the tab rather than the house; at the end of the menu bar. */
export function ProjectButtons() {
  const { src, store, canvas, refresh } = useArchicad();
  const isLoading = useArchicadSelector(({ phase }) => phase === 'loading');
  const isRefreshing = useArchicadSelector((state) => state.refreshing);
  const hasDrawing = useArchicadSelector((state) => state.plan !== null && activeView(state)?.kind !== '3d');

  function capture(): void {
    const state = store.getState();
    const view = activeView(state);
    const name = view ? viewName(view, state.plan) : 'view';
    void addCaptureToChat(src, name.replace(/[^a-z\d]+/gi, '-'), async () => {
      const drawing = canvas();
      if (!drawing) throw new Error('Nothing to capture yet');
      return drawing.capturePng();
    });
  }

  return (
    <div className="flex shrink-0 items-center gap-0.5">
      <ToolbarTool
        label={isRefreshing ? 'Refreshing from Archicad…' : 'Refresh from Archicad'}
        disabled={isRefreshing || isLoading}
        className="size-6"
        onClick={() => void refresh()}
      >
        <RefreshIcon className={cn(isRefreshing && 'animate-spin')} />
      </ToolbarTool>
      <ToolbarTool
        label="Capture the view and attach it to the next message"
        disabled={!hasDrawing}
        className="size-6"
        onClick={capture}
      >
        <Camera aria-hidden="true" />
      </ToolbarTool>
      {src !== '' && !isHttpUrl(src) && (
        <>
          <ToolbarTool
            label="Open in Archicad"
            className="size-6 @min-[820px]/editor:hidden"
            onClick={() => void openInApp(src, 'archicad')}
          >
            <ExternalLink aria-hidden="true" />
          </ToolbarTool>
          <span className="ml-1.5 @max-[820px]/editor:hidden">
            <OpenInAppButton src={src} app="archicad" primary={false} />
          </span>
        </>
      )}
    </div>
  );
}

import { X } from 'lucide-react';
import { useStore } from 'zustand';
import { cadFileType } from '../../../shared/cad/programs';
import { APP_REQUESTS, FeedbackStore, VIEWER_ACTIONS } from '../../app/feedback/FeedbackStore';
import { FolderStore } from '../../app/folders/FolderStore';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { type DocumentTab, localPathOf } from '../../app/tabs/EditorTabsStore';
import { pathExtension } from '../../app/tabs/tabKinds';
import { useViewerContext } from '../../app/tabs/viewer';
import { GlassButton } from '../../kit/GlassButton';
import { fileNameOf } from '../../kit/text';
import { ToolbarIconButton } from '../../kit/toolbar';

/** What a report calls the viewer. */
function viewerKindOf({ src = '' }: DocumentTab): string {
  const extension = pathExtension(src);
  return cadFileType(extension)?.program ?? (/^ifc(zip)?$/.test(extension) ? 'ifc' : 'model');
}

/** Once a user has worked with models for a while, asks for what does not work. */
export function ViewerFeedbackPrompt() {
  const tab = useViewerContext();
  const isDue = useStore(
    FeedbackStore,
    ({ viewerActions, viewerPromptClosed, appRequests }) =>
      viewerActions >= VIEWER_ACTIONS &&
      !viewerPromptClosed &&
      // One question at a time: the chat has its own.
      appRequests < APP_REQUESTS,
  );
  if (!tab || !isDue) return null;
  const { closeViewerPrompt, openViewer } = FeedbackStore.getState();

  const share = () => {
    const projectId = FolderStore.getState().folder?.projectId ?? ProjectsStore.getState().selectedProjectId;
    openViewer({
      source: 'viewer',
      viewer: viewerKindOf(tab),
      fileName: fileNameOf(localPathOf(tab) ?? tab.title),
      ...(projectId && { projectId }),
    });
  };
  return (
    // Below the viewer, where it lies over nothing.
    <aside
      data-keeps-keyboard
      className="flex shrink-0 animate-fade-in items-center gap-2 border-t bg-surface py-1 pr-1 pl-3 text-sm"
    >
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">Found a bug or an unsupported feature?</p>
        <p className="truncate text-ink-2">Let us know so we can fix it.</p>
      </div>
      <GlassButton size="xs" onClick={share}>
        Share feedback
      </GlassButton>
      <ToolbarIconButton aria-label="Close" className="size-6" onClick={closeViewerPrompt}>
        <X aria-hidden="true" />
      </ToolbarIconButton>
    </aside>
  );
}

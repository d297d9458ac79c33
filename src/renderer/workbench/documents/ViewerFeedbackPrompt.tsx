import { X } from 'lucide-react';
import { useStore } from 'zustand';
import { cadFileType, followsProgram } from '../../../shared/cad/programs';
import { FeedbackStore, VIEWER_ACTIONS } from '../../app/feedback/FeedbackStore';
import { FolderStore } from '../../app/folders/FolderStore';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { type DocumentTab, localPathOf } from '../../app/tabs/EditorTabsStore';
import { pathExtension } from '../../app/tabs/tabKinds';
import { useViewerContext } from '../../app/tabs/viewer';
import { cn } from '../../kit/cn';
import { GlassButton } from '../../kit/GlassButton';
import { fileNameOf } from '../../kit/text';
import { ToolbarIconButton } from '../../kit/toolbar';

/** What a report calls the viewer. */
export function viewerKindOf({ src = '' }: DocumentTab): string {
  const extension = pathExtension(src);
  return cadFileType(extension)?.program ?? (/^ifc(zip)?$/.test(extension) ? 'ifc' : 'model');
}

/** Once a user has worked with models for a while, asks for what does not work. */
export function ViewerFeedbackPrompt() {
  const tab = useViewerContext();
  const isDue = useStore(
    FeedbackStore,
    ({ viewerActions, viewerPromptClosed }) => viewerActions >= VIEWER_ACTIONS && !viewerPromptClosed,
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
    <aside
      className={cn(
        'glass-panel absolute right-3 w-62 animate-fade-in p-3 text-sm shadow-md',
        // Below the editors' own title rows.
        tab.kind === 'bim' && followsProgram(tab.src) ? 'top-8' : 'top-11',
      )}
    >
      <ToolbarIconButton
        aria-label="Close"
        className="absolute top-1 right-1 size-6"
        onClick={closeViewerPrompt}
      >
        <X aria-hidden="true" />
      </ToolbarIconButton>
      <p className="pr-6 font-medium">Found a bug or an unsupported feature?</p>
      <p className="mt-1 text-ink-2">Let us know so we can fix it.</p>
      <GlassButton size="xs" className="mt-2" onClick={share}>
        Share feedback
      </GlassButton>
    </aside>
  );
}

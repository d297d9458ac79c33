import { useEffect } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import { cadFileType } from '../../../shared/cad/programs';
import { APP_REQUESTS, FeedbackStore, VIEWER_ACTIONS } from '../../app/feedback/FeedbackStore';
import { FolderStore } from '../../app/folders/FolderStore';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { type DocumentTab, localPathOf } from '../../app/tabs/EditorTabsStore';
import { pathExtension } from '../../app/tabs/tabKinds';
import { useViewerContext } from '../../app/tabs/viewer';
import { closeAtSignOut } from '../../kit/notices/offerUndo';
import { toastButton } from '../../kit/notices/toastButton';
import { fileNameOf } from '../../kit/text/text';

/** Returns the name of the viewer in a feedback report. */
function viewerKindOf({ src = '' }: DocumentTab): string {
  const extension = pathExtension(src);
  return cadFileType(extension)?.program ?? (/^ifc(zip)?$/.test(extension) ? 'ifc' : 'model');
}

/** Asks for feedback once after each start of the app, when the user has worked with models for a while. */
export function ViewerFeedbackPrompt(): null {
  const tab = useViewerContext();
  const isDue = useStore(
    FeedbackStore,
    ({ viewerActions, viewerPromptClosed, appRequests }) =>
      viewerActions >= VIEWER_ACTIONS &&
      !viewerPromptClosed &&
      // The chat has its own question, and only one is asked at a time.
      appRequests < APP_REQUESTS,
  );
  useEffect(() => {
    if (!tab || !isDue) return;
    const { closeViewerPrompt, openViewer } = FeedbackStore.getState();
    closeViewerPrompt();
    const share = () => {
      const projectId =
        FolderStore.getState().folder?.projectId ?? ProjectsStore.getState().selectedProjectId;
      openViewer({
        source: 'viewer',
        viewer: viewerKindOf(tab),
        fileName: fileNameOf(localPathOf(tab) ?? tab.title),
        ...(projectId && { projectId }),
      });
    };
    const id = toast('Found a bug or an unsupported feature?', {
      description: 'Let us know so we can fix it.',
      ...toastButton('Share feedback', share),
      closeButton: true,
    });
    closeAtSignOut(id);
  }, [tab, isDue]);
  return null;
}

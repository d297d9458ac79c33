import { useEffect, useState } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import { cadFileType } from '../../../shared/cad/programs';
import { APP_REQUESTS, FeedbackStore, VIEWER_ACTIONS } from '../../app/feedback/FeedbackStore';
import { FolderStore } from '../../app/folders/FolderStore';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { type DocumentTab, localPathOf } from '../../app/tabs/EditorTabsStore';
import { pathExtension } from '../../app/tabs/tabKinds';
import { useViewerContext } from '../../app/tabs/viewer';
import { fileNameOf } from '../../kit/text/text';

/** Returns the name of the viewer in a feedback report. */
function viewerKindOf({ src = '' }: DocumentTab): string {
  const extension = pathExtension(src);
  return cadFileType(extension)?.program ?? (/^ifc(zip)?$/.test(extension) ? 'ifc' : 'model');
}

/**
 * Asks for feedback once the user has worked with models for a while and rests. As soon as the user continues,
 * the question disappears until the next start of the app.
 */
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
  const isAtWork = useStore(FeedbackStore, (state) => state.isAtWork);
  const [isAsked, setAsked] = useState(false);
  if (isAsked ? !isDue : isDue && !isAtWork) setAsked(!isAsked);
  useEffect(() => {
    if (isAsked && isAtWork) FeedbackStore.getState().closeViewerPrompt();
  }, [isAsked, isAtWork]);

  useEffect(() => {
    if (!tab || !isAsked) return;
    const { closeViewerPrompt, openViewer } = FeedbackStore.getState();
    let isShown = true;
    // A toast finds a free place by itself and doesn't move the document.
    const id = toast('Found a bug or an unsupported feature?', {
      description: 'Let us know so we can fix it.',
      duration: Number.POSITIVE_INFINITY,
      closeButton: true,
      onDismiss: () => isShown && closeViewerPrompt(),
      action: {
        label: 'Share feedback',
        onClick(event) {
          // The question stays until the feedback has been sent.
          event.preventDefault();
          const projectId =
            FolderStore.getState().folder?.projectId ?? ProjectsStore.getState().selectedProjectId;
          openViewer({
            source: 'viewer',
            viewer: viewerKindOf(tab),
            fileName: fileNameOf(localPathOf(tab) ?? tab.title),
            ...(projectId && { projectId }),
          });
        },
      },
    });
    return () => {
      isShown = false;
      toast.dismiss(id);
    };
  }, [tab, isAsked]);
  return null;
}

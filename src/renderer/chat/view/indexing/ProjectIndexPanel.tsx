import { useEffect, useLayoutEffect } from 'react';
import { useStore } from 'zustand';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { focusMessageBox } from '../panel/focusMessageBox';
import { IndexOfferPanel } from './IndexOfferPanel';
import { IndexProgressPanel } from './IndexProgressPanel';
import { IndexStatusStore } from './IndexStatusStore';

const quietly = (change: Promise<void>): void => void change.catch(() => {});

/** Follows the index of the selected project, and returns the panel to show instead of its chats, if any. */
export function useProjectIndex(projectId: string | null): 'offer' | 'progress' | null {
  const roots = useStore(ProjectsStore, ({ localRoots }) =>
    projectId ? localRoots(projectId).join('\n') : '',
  );
  useEffect(() => {
    if (!projectId) return;
    const { subscribeIndexStatus, open } = IndexStatusStore.getState();
    subscribeIndexStatus();
    quietly(open(projectId, roots === '' ? [] : roots.split('\n')));
  }, [projectId, roots]);

  return useStore(IndexStatusStore, ({ choice, byProject }) => {
    if (!projectId) return null;
    if (choice[projectId] === 'ask') return 'offer';
    return byProject[projectId]?.blocking ? 'progress' : null;
  });
}

/**
 * Returns the focus to the message box when the panel closes, if the user was typing in the chat when it
 * opened.
 */
function useReturnToMessageBox(): void {
  useLayoutEffect(() => {
    const wasInChat = document.activeElement?.closest('[data-chat-sidebar] [role="tabpanel"]') != null;
    return () => {
      if (wasInChat && document.activeElement === document.body) requestAnimationFrame(focusMessageBox);
    };
  }, []);
}

export interface ProjectIndexPanelProps {
  readonly projectId: string;
  readonly panel: 'offer' | 'progress';
}

export function ProjectIndexPanel({ projectId, panel }: ProjectIndexPanelProps) {
  const status = useStore(IndexStatusStore, ({ byProject }) => byProject[projectId]);
  const name = useStore(ProjectsStore, ({ projects }) => projects.find(({ id }) => id === projectId)?.name);
  useReturnToMessageBox();
  const { accept, decline, skip, retry, installPlugin } = IndexStatusStore.getState();
  return (
    <div className="absolute inset-0 flex animate-fade-in overflow-y-auto">
      {panel === 'offer' ? (
        <IndexOfferPanel
          onStart={() => accept(projectId, ProjectsStore.getState().localRoots(projectId))}
          onSkip={() => decline(projectId)}
        />
      ) : (
        status && (
          <IndexProgressPanel
            status={status}
            projectName={name ?? null}
            onSkip={(path) => quietly(skip(projectId, path))}
            onRetry={(path) => quietly(retry(projectId, path))}
            onInstallPlugin={installPlugin}
          />
        )
      )}
    </div>
  );
}

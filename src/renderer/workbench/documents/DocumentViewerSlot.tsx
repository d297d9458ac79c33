import { Suspense } from 'react';
import { useStore } from 'zustand';
import { type DocumentTab, EditorTabsStore, useFileVersion } from '../../app/tabs/EditorTabsStore';
import { UnsupportedFileCard } from '../../app/tabs/UnsupportedFileCard';
import { ViewerContext } from '../../app/tabs/viewer';
import { Spinner } from '../../kit/loading/Spinner';
import { ViewerActivityCounter } from './ViewerActivityCounter';
import { ViewerErrorBoundary } from './ViewerErrorBoundary';
import { ViewerFeedbackPrompt } from './ViewerFeedbackPrompt';
import { viewerForTab } from './viewers';

/**
 * Shows the document of a tab. When its file changes, most viewers are mounted again and read the new
 * version.
 */
export function DocumentViewerSlot({ tab }: { readonly tab: DocumentTab }) {
  const version = useFileVersion(tab);
  const missing = useStore(EditorTabsStore, (state) => tab.id in state.missing);
  const { Component, followsFile, asksForFeedback } = viewerForTab(tab);
  const viewer = <Component tab={tab} />;
  return (
    <ViewerContext value={tab}>
      <ViewerErrorBoundary key={tab.id}>
        {missing ? (
          <UnsupportedFileCard
            tab={tab}
            missing
            reason="This file was moved or deleted. It reopens here if it comes back."
          />
        ) : (
          <Suspense key={followsFile ? 'live' : version} fallback={<Loading />}>
            {asksForFeedback ? (
              <>
                <ViewerActivityCounter>{viewer}</ViewerActivityCounter>
                <ViewerFeedbackPrompt />
              </>
            ) : (
              viewer
            )}
          </Suspense>
        )}
      </ViewerErrorBoundary>
    </ViewerContext>
  );
}

function Loading() {
  return (
    <div className="flex h-full items-center justify-center">
      <Spinner />
    </div>
  );
}

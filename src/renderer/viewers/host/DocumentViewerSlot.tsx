import { Suspense } from 'react';
import { useStore } from 'zustand';
import { type DocumentTab, EditorTabsStore, fileVersionOf } from '../../app/tabs/EditorTabsStore';
import type { TabKind } from '../../app/tabs/tabKinds';
import { isRhinoFile } from '../../app/tabs/vendorBim';
import { Spinner } from '../../kit/Spinner';
import { ViewerContext } from '../kit/ViewerContext';
import { UnsupportedFileCard } from './UnsupportedFileCard';
import { ViewerActivityCounter } from './ViewerActivityCounter';
import { ViewerErrorBoundary } from './ViewerErrorBoundary';
import { ViewerFeedbackPrompt } from './ViewerFeedbackPrompt';
import { viewerForTab } from './viewerForTab';

const MODEL_TAB_KINDS: ReadonlySet<TabKind> = new Set(['bim', 'ifc', 'model']);

/** One tab's document. A new version of its file mounts the viewer anew, which then reads it again. */
export function DocumentViewerSlot({ tab }: { readonly tab: DocumentTab }) {
  const version = useStore(EditorTabsStore, (state) => fileVersionOf(tab, state));
  const missing = useStore(EditorTabsStore, (state) => tab.id in state.missing);
  // A Rhino viewer follows its document by itself.
  const life = isRhinoFile(tab.src) ? 'rhino' : version;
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
          <Suspense key={life} fallback={<Loading />}>
            {MODEL_TAB_KINDS.has(tab.kind) ? (
              <>
                <ViewerActivityCounter>{viewerForTab(tab)}</ViewerActivityCounter>
                <ViewerFeedbackPrompt />
              </>
            ) : (
              viewerForTab(tab)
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

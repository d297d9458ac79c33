import { ExternalLink, FolderOpen } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { useStore } from 'zustand';
import { openExternal } from '../../app/files/openExternal';
import { showInFolder } from '../../app/files/showInFolder';
import { activeTabOf, type DocumentTab, EditorTabsStore, localPathOf } from '../../app/tabs/EditorTabsStore';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { cn } from '../../kit/cn';
import { Hint } from '../../kit/controls/Tooltip';
import { ToolbarIconButton } from '../../kit/controls/toolbar';
import { DolvaMark } from '../../kit/logo/logo';
import { scrollSideways } from '../../kit/scrollSideways';
import { closeDocument } from './closing';
import { DocumentTabButton } from './DocumentTabButton';
import { DocumentViewerSlot } from './DocumentViewerSlot';
import { dropHandlers } from './openDropped';
import { useFocusOfReader } from './useFocusOfReader';
import { viewerForTab } from './viewers';

/** The middle of the workbench: the open documents, one of which is visible. */
export function DocumentTabHost({ emptyState }: { readonly emptyState?: ReactNode }) {
  const tabs = useStore(EditorTabsStore, (state) => state.tabs);
  const active = useStore(EditorTabsStore, activeTabOf);
  return (
    <section
      aria-label="Editor"
      data-pane="document"
      className="flex h-full min-w-0 flex-1 flex-col"
      {...dropHandlers}
    >
      {active ? (
        <>
          <TabStrip tabs={tabs} active={active} />
          <Documents tabs={tabs} active={active} />
        </>
      ) : (
        (emptyState ?? <NothingOpen />)
      )}
    </section>
  );
}

interface TabsProps {
  readonly tabs: readonly DocumentTab[];
  readonly active: DocumentTab;
}

function TabStrip({ tabs, active }: TabsProps) {
  const missing = useStore(EditorTabsStore, (state) => state.missing);
  const { setActive } = EditorTabsStore.getState();
  return (
    <div className="flex h-toolbar shrink-0 items-stretch border-b bg-canvas">
      <div
        role="tablist"
        aria-label="Documents"
        className="flex min-w-0 flex-1 overflow-x-auto [scrollbar-width:none]"
        onWheel={scrollSideways}
      >
        {tabs.map((tab) => (
          <DocumentTabButton
            key={tab.id}
            tab={tab}
            active={tab === active}
            missing={tab.id in missing}
            onSelect={() => setActive(tab.id)}
            onClose={() => closeDocument(tab)}
          />
        ))}
      </div>
      <ActiveTabActions tab={active} />
    </div>
  );
}

function ActiveTabActions({ tab }: { readonly tab: DocumentTab }) {
  const path = localPathOf(tab);
  const address = tab.src && tab.kind !== 'url' && isHttpUrl(tab.src) ? tab.src : null;
  if (path === null && address === null) return null;
  return (
    <div className="flex shrink-0 items-center px-1">
      {address !== null && (
        <Hint content="Open externally">
          <ToolbarIconButton aria-label="Open externally" onClick={() => openExternal(address)}>
            <ExternalLink aria-hidden="true" />
          </ToolbarIconButton>
        </Hint>
      )}
      {path !== null && (
        <Hint content="Show in folder">
          <ToolbarIconButton aria-label="Show in folder" onClick={() => showInFolder(path)}>
            <FolderOpen aria-hidden="true" />
          </ToolbarIconButton>
        </Hint>
      )}
    </div>
  );
}

function Documents({ tabs, active }: TabsProps) {
  const box = useRef<HTMLDivElement>(null);
  useFocusOfReader(box);
  return (
    <div ref={box} className="relative min-h-0 flex-1">
      {tabs
        .filter((tab) => tab === active || viewerForTab(tab).keepsMounted)
        .map((tab) => (
          <div
            key={tab.id}
            role="tabpanel"
            aria-label={tab.title}
            tabIndex={-1}
            inert={tab !== active}
            className={cn(
              'focus-inset absolute inset-0 focus-visible:outline-1 focus-visible:outline-track',
              tab !== active && 'invisible',
            )}
          >
            <DocumentViewerSlot tab={tab} />
          </div>
        ))}
    </div>
  );
}

function NothingOpen() {
  return (
    // Appears after a delay, because the documents of a project come back shortly after it opens.
    <div className="flex h-full animate-fade-in flex-col items-center justify-center gap-4 p-6 text-center text-ink-3 [animation-delay:400ms] [animation-fill-mode:backwards]">
      <DolvaMark size={34} className="opacity-25" />
      <p>Open a file from the explorer to view it here.</p>
    </div>
  );
}

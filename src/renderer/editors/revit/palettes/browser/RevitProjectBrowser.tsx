import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { toast } from 'sonner';
import { useShallow } from 'zustand/react/shallow';
import { coreErrorMessage } from '../../../../app/backend/coreErrorMessage';
import { isHttpUrl } from '../../../../app/tabs/tabKinds';
import { cn } from '../../../../kit/cn';
import { BusyRing } from '../../../../kit/loading/BusyRing';
import { useRevit, useRevitEditor } from '../../editorContext';
import { useListsClass } from '../useListsClass';
import { type RevitBrowserNode, revitBrowserTree } from './browserTree';
import { readFamilies } from './families';
import { RevitBrowserItem } from './RevitBrowserItem';

const OPEN_AT_FIRST = ['views', 'views/Floor Plans', 'views/3D Views'];
const FAMILIES = 'families';

/** Lists all views, sheets and families of the document. */
export function RevitProjectBrowser() {
  const { store, edits } = useRevitEditor();
  const state = useRevit(
    useShallow(({ plan, views, categories, activeViewId, status }) => ({
      plan,
      views,
      categories,
      activeViewId,
      status,
    })),
  );
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(() => new Set(OPEN_AT_FIRST));
  const { families, isReading } = useFamilies(expanded.has(FAMILIES));
  const tree = useMemo(() => revitBrowserTree(state, families), [state, families]);
  const [focused, setFocused] = useState('views');
  const listsClass = useListsClass();

  function toggle({ id }: RevitBrowserNode): void {
    setExpanded((known) => {
      const next = new Set(known);
      if (!next.delete(id)) next.add(id);
      return next;
    });
  }

  function open(node: RevitBrowserNode): void {
    const { leaf } = node;
    switch (leaf?.kind) {
      case undefined:
        toggle(node);
        return;
      case 'view':
        store.getState().openView(leaf.view);
        return;
      case 'image':
        edits.openImageView(leaf.view);
        return;
      case 'other':
        toast.message(`${leaf.what} open in a later version (coming soon).`);
    }
  }

  return (
    <section aria-label="Project Browser" className="flex h-full min-h-0 flex-col text-xs">
      <header className="flex h-6 shrink-0 items-center gap-2 border-line border-b bg-sunken px-2">
        <h3 className="min-w-0 flex-1 truncate font-semibold">
          Project Browser - {state.plan?.projectName || 'Project'}
        </h3>
        {isReading && <BusyRing className="size-3 shrink-0 border" />}
      </header>
      <div
        role="tree"
        aria-label="Project Browser"
        className={cn('min-h-0 flex-1 overflow-y-auto py-0.5', listsClass)}
        onKeyDown={walk}
      >
        {tree.map((node) => (
          <RevitBrowserItem
            key={node.id}
            {...{ node, depth: 0, expanded }}
            focusable={holds(tree, focused) ? focused : 'views'}
            onFocus={({ id }) => setFocused(id)}
            onToggle={toggle}
            onOpen={open}
          />
        ))}
      </div>
    </section>
  );
}

const holds = (nodes: readonly RevitBrowserNode[], wanted: string): boolean =>
  nodes.some(({ id, children = [] }) => id === wanted || holds(children, wanted));

/** Moves the focus between the rows with the arrow keys. */
function walk(event: KeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="treeitem"]')];
  const at = rows.findIndex((row) => row.matches(':focus'));
  const goal = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }[event.key];
  if (goal === undefined) return;
  event.preventDefault();
  rows[goal]?.focus();
}

/**
 * Loads the families when the user expands them, unless they are still current. While they are visible, only a
 * refresh of the model loads them again, because that takes a request for each category.
 */
function useFamilies(isWanted: boolean) {
  const { src, store } = useRevitEditor();
  const categories = useRevit((state) => state.categories);
  const isReady = useRevit((state) => state.catalogLoaded);
  const refreshes = useRevit((state) => state.planRefreshes);
  const [families, setFamilies] = useState<readonly RevitBrowserNode[] | null>(
    // Plans from the web have no connection to Revit.
    () => (isHttpUrl(src) ? [] : null),
  );
  const [isReading, setReading] = useState(false);
  const readAt = useRef<number | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a refresh also changes the version of the lists.
  useEffect(() => {
    const { listsVersion } = store.getState();
    if (!isWanted || !isReady || readAt.current === listsVersion) return;
    readAt.current = listsVersion;
    setReading(true);
    void readFamilies(src, categories)
      .catch((error: unknown) => {
        toast.error(`Could not read the families from Revit: ${coreErrorMessage(error)}`);
        return [];
      })
      .then((found) => {
        if (readAt.current !== listsVersion) return;
        setFamilies(found);
        setReading(false);
      });
  }, [isWanted, isReady, refreshes, src, store, categories]);
  return { families, isReading };
}

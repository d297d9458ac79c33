import { X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { type DocumentTab, localPathOf } from '../../app/tabs/EditorTabsStore';
import { focusDocument } from '../../app/tabs/focusDocument';
import { cn } from '../../kit/cn';
import { moveBetweenTabs } from '../../kit/controls/tabKeys';
import { FileIcon } from '../../kit/fileIcons/FileIcon';
import { contentLanguage } from '../../kit/text/contentLanguage';
import { fileNameOf } from '../../kit/text/text';
import { viewerForTab } from './viewers';

export interface DocumentTabButtonProps {
  readonly tab: DocumentTab;
  readonly active: boolean;
  readonly missing?: boolean;
  readonly onSelect: () => void;
  readonly onClose: () => void;
}

/** The tab of a document. A middle click closes the document, as in browsers, and so does Delete. */
export function DocumentTabButton({
  tab,
  active,
  missing = false,
  onSelect,
  onClose,
}: DocumentTabButtonProps) {
  const frame = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const tab = frame.current;
    const strip = tab?.parentElement;
    if (!active || !strip) return;
    // The observer also reports the initial sizes.
    const sizes = new ResizeObserver(() => tab.scrollIntoView({ block: 'nearest', inline: 'nearest' }));
    sizes.observe(strip);
    // The title of a web page, and so the width of its tab, changes with each page.
    sizes.observe(tab);
    return () => sizes.disconnect();
  }, [active]);
  const pressed = (event: KeyboardEvent<HTMLElement>) => {
    if (moveBetweenTabs(event)) return;
    if (event.key === 'Enter' || event.key === ' ') onSelect();
    else if (event.key === 'Delete') {
      const strip = frame.current?.parentElement;
      onClose();
      requestAnimationFrame(() => strip?.querySelector<HTMLElement>('[aria-selected=true]')?.focus());
    } else return;
    event.preventDefault();
  };
  return (
    <div
      ref={frame}
      role="presentation"
      className={cn(
        'group flex max-w-55 shrink-0 items-center border-r pr-1 text-sm',
        active ? 'bg-surface text-ink' : 'text-ink-2 hover:bg-hover',
      )}
      onAuxClick={({ button }) => button === 1 && onClose()}
    >
      <div
        role="tab"
        // Only the active tab can be reached with Tab. The arrow keys lead to the others.
        tabIndex={active ? 0 : -1}
        aria-selected={active}
        title={tab.src ?? tab.title}
        className="focus-inset flex h-full min-w-0 cursor-default items-center gap-1.5 pr-1.5 pl-2.5"
        onClick={() => {
          onSelect();
          requestAnimationFrame(focusDocument);
        }}
        onKeyDown={pressed}
      >
        <TabIcon tab={tab} />
        <span {...contentLanguage} className={cn('truncate', missing && 'line-through opacity-60')}>
          {tab.title}
        </span>
      </div>
      <button
        type="button"
        tabIndex={-1}
        aria-label={`Close ${tab.title}`}
        className={cn(
          'inline-flex size-5 shrink-0 items-center justify-center rounded-sm text-ink-3 hover:bg-hover hover:text-ink',
          !active && 'opacity-0 group-hover:opacity-100',
        )}
        onClick={onClose}
      >
        <X aria-hidden="true" className="size-3.5" />
      </button>
    </div>
  );
}

function TabIcon({ tab }: { readonly tab: DocumentTab }) {
  const path = localPathOf(tab);
  if (path !== null) return <FileIcon filename={fileNameOf(path)} />;
  const { icon: Icon } = viewerForTab(tab);
  return <Icon aria-hidden="true" className="size-3.5 shrink-0 text-ink-3" />;
}

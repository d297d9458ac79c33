import { X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { type DocumentTab, localPathOf } from '../../app/tabs/EditorTabsStore';
import { cn } from '../../kit/cn';
import { FileIcon } from '../../kit/fileIcons/FileIcon';
import { fileNameOf } from '../../kit/text';
import { viewerForTab } from './viewers';

export interface DocumentTabButtonProps {
  readonly tab: DocumentTab;
  readonly active: boolean;
  readonly missing?: boolean;
  readonly onSelect: () => void;
  readonly onClose: () => void;
}

/** Middle-clicking it closes the document, as in browsers. */
export function DocumentTabButton({
  tab,
  active,
  missing = false,
  onSelect,
  onClose,
}: DocumentTabButtonProps) {
  const button = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const strip = button.current?.parentElement;
    if (!active || !strip) return;
    // Also tells the first size, at once.
    const sizes = new ResizeObserver(() => {
      button.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    });
    sizes.observe(strip);
    return () => sizes.disconnect();
  }, [active]);
  return (
    <div
      ref={button}
      role="tab"
      tabIndex={0}
      // Its own button would be part of the name otherwise.
      aria-label={tab.title}
      aria-selected={active}
      title={tab.src ?? tab.title}
      className={cn(
        'group focus-inset flex max-w-55 shrink-0 cursor-default items-center gap-1.5 border-r pr-1 pl-2.5 text-sm',
        active ? 'bg-surface text-ink' : 'text-ink-2 hover:bg-hover',
      )}
      onClick={onSelect}
      onAuxClick={({ button }) => button === 1 && onClose()}
      onKeyDown={(event) => {
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
        event.preventDefault();
        onSelect();
      }}
    >
      <TabIcon tab={tab} />
      <span className={cn('truncate', missing && 'line-through opacity-60')}>{tab.title}</span>
      <button
        type="button"
        aria-label={`Close ${tab.title}`}
        className={cn(
          'inline-flex size-5 shrink-0 items-center justify-center rounded-sm text-ink-3 hover:bg-hover hover:text-ink',
          !active && 'opacity-0 focus-visible:opacity-100 group-hover:opacity-100',
        )}
        onClick={(event) => {
          event.stopPropagation();
          onClose();
        }}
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

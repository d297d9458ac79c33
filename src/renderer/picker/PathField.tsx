import { type KeyboardEvent, type RefObject, useEffect, useId, useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { cn } from '../kit/cn';
import { GlassInput } from '../kit/controls/Field';
import { FileIcon } from '../kit/fileIcons/FileIcon';
import { contentLanguage } from '../kit/text/contentLanguage';
import type { Completion, FileDialog } from './fileDialog';

const SHOWN = 100;

export interface PathFieldProps {
  readonly dialog: StoreApi<FileDialog>;
  readonly inputRef: RefObject<HTMLInputElement | null>;
  /** Called when the user moves on to the list. */
  onLeave(): void;
}

/** Shows the path of the open folder. The user can type any path, and folder names are completed. */
export function PathField({ dialog, inputRef, onLeave }: PathFieldProps) {
  const typed = useStore(dialog, (state) => state.typed);
  const path = useStore(dialog, (state) => state.folder?.path ?? '');
  const [focused, setFocused] = useState(false);
  const [found, setFound] = useState<readonly Completion[]>([]);
  const [marked, setMarked] = useState(-1);
  const listId = useId();
  const open = focused && found.length > 0;

  useEffect(() => {
    setFound([]);
    setMarked(-1);
    if (typed === null) return;
    let current = true;
    void dialog
      .getState()
      .complete(typed)
      .then((completions) => current && setFound(completions.slice(0, SHOWN)));
    return () => {
      current = false;
    };
  }, [dialog, typed]);

  // Shows the end of a long path, which says more than its beginning.
  useEffect(() => {
    const input = inputRef.current;
    if (input && path && document.activeElement !== input) input.scrollLeft = input.scrollWidth;
  }, [inputRef, path]);

  const isRead = useStore(dialog, (state) => state.folder !== null);
  // If the user clicked the field before it had a path, the first click couldn't select it.
  useLayoutEffect(() => {
    const input = inputRef.current;
    if (isRead && input === document.activeElement && dialog.getState().typed === null) input?.select();
  }, [dialog, inputRef, isRead]);

  function take(completion: Completion | undefined) {
    if (completion) dialog.getState().type(completion.text);
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || event.altKey || event.ctrlKey || event.metaKey) return;
    if (event.key === 'Enter') {
      event.preventDefault();
      take(found[marked]);
      const { typed: text, confirm, goToTyped } = dialog.getState();
      // The first Enter opens the typed path, the second one chooses it.
      void (text === null ? confirm() : goToTyped());
    } else if (event.key === 'Tab' && !event.shiftKey && open) {
      event.preventDefault();
      take(found[Math.max(marked, 0)]);
    } else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault();
      if (!open) onLeave();
      else setMarked((marked + (event.key === 'ArrowDown' ? 1 : -1) + found.length) % found.length);
    }
  }

  return (
    <div className="relative min-w-0 flex-1">
      <GlassInput
        ref={inputRef}
        aria-label="Path"
        aria-autocomplete="list"
        aria-controls={open ? listId : undefined}
        aria-activedescendant={open && marked >= 0 ? `${listId}-${marked}` : undefined}
        autoComplete="off"
        spellCheck={false}
        value={typed ?? path}
        onChange={(event) => dialog.getState().type(event.target.value)}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        onMouseDown={(event) => {
          // The first click selects the whole path, so that the user can replace it.
          if (document.activeElement === event.currentTarget) return;
          event.preventDefault();
          event.currentTarget.focus();
          event.currentTarget.select();
        }}
        onKeyDown={onKeyDown}
      />
      {open && (
        <div
          id={listId}
          role="listbox"
          aria-label="Suggestions"
          className="absolute inset-x-0 top-full z-10 mt-1 max-h-60 overflow-y-auto rounded-lg border border-line bg-raised p-1 shadow-md"
        >
          {found.map((completion, index) => (
            <CompletionRow
              key={completion.text}
              id={`${listId}-${index}`}
              completion={completion}
              marked={index === marked}
              onTake={() => take(completion)}
            />
          ))}
        </div>
      )}
    </div>
  );
}

interface CompletionRowProps {
  readonly id: string;
  readonly completion: Completion;
  readonly marked: boolean;
  onTake(): void;
}

function CompletionRow({ id, completion: { item }, marked, onTake }: CompletionRowProps) {
  return (
    <div
      id={id}
      role="option"
      tabIndex={-1}
      aria-selected={marked}
      ref={(row) => {
        if (marked) row?.scrollIntoView({ block: 'nearest' });
      }}
      className={cn('flex h-row items-center gap-2 rounded-sm px-2 hover:bg-hover', marked && 'bg-selected')}
      onMouseDown={(event) => {
        // Keeps the focus in the field.
        event.preventDefault();
        onTake();
      }}
    >
      <FileIcon filename={item.name} attachmentKind={item.kind} />
      <span {...contentLanguage} className="truncate">
        {item.name}
      </span>
    </div>
  );
}

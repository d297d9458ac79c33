import { ArrowUp, FolderPlus } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { DialogRequest } from '../../shared/pageWire';
import { shortcutKey } from '../../shared/shortcutKey';
import { ToolbarIconButton } from '../kit/controls/toolbar';
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '../kit/dialogs/Dialog';
import { DialogFoot } from './DialogFoot';
import { FolderList } from './FolderList';
import { createFileDialog } from './fileDialog';
import { NewFolder } from './NewFolder';
import { PathField } from './PathField';
import { Places } from './Places';
import { SaveName } from './SaveName';
import { SortButtons } from './SortButtons';
import { pickOne } from './selection';

export interface FileDialogWindowProps {
  readonly request: DialogRequest;
  onAnswer(paths: readonly string[]): void;
}

export function FileDialogWindow({ request, onAnswer }: FileDialogWindowProps) {
  const answer = useRef(onAnswer);
  answer.current = onAnswer;
  const [dialog] = useState(() =>
    createFileDialog(request, { ...dolvaShell, answer: (paths) => answer.current(paths) }),
  );
  const atTop = useStore(dialog, (state) => !state.folder?.parent);
  const [naming, setNaming] = useState(false);
  const pathRef = useRef<HTMLInputElement>(null);
  const listRef = useRef<HTMLDivElement>(null);
  const nameRef = useRef<HTMLInputElement>(null);
  const [focusedBefore] = useState(() => document.activeElement);

  useEffect(() => {
    void dialog.getState().open(request.folder);
  }, [dialog, request.folder]);

  function endNaming() {
    setNaming(false);
    listRef.current?.focus();
  }

  function goToList() {
    const { selection, pickable, select } = dialog.getState();
    if (selection.cursor < 0 && pickable > 0) select(pickOne(0));
    listRef.current?.focus();
  }

  function typePath() {
    pathRef.current?.focus();
    pathRef.current?.select();
  }

  function onKeyDown(event: KeyboardEvent) {
    // The workbench behind the dialog has its own shortcuts.
    event.stopPropagation();
    const command = event.ctrlKey || event.metaKey;
    if (command && event.key === 'Enter') void dialog.getState().confirm();
    else if (command && shortcutKey(event).toLowerCase() === 'l') typePath();
    else if (event.altKey && event.key === 'ArrowUp') void dialog.getState().up();
    else return;
    event.preventDefault();
  }

  return (
    <Dialog open onOpenChange={(open) => !open && dialog.getState().cancel()}>
      <DialogContent
        showCloseButton={false}
        overlayClassName="z-160"
        className="z-170 flex h-[min(560px,calc(100dvh-2rem))] flex-col gap-0 overflow-hidden p-0 sm:max-w-[min(820px,calc(100%-2rem))]"
        {...(request.message ? {} : { 'aria-describedby': undefined })}
        onKeyDown={onKeyDown}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          (nameRef.current ?? listRef.current)?.focus();
        }}
        onCloseAutoFocus={(event) => {
          event.preventDefault();
          if (focusedBefore instanceof HTMLElement) focusedBefore.focus();
        }}
        onInteractOutside={(event) => event.preventDefault()}
        onEscapeKeyDown={(event) => {
          if (naming) endNaming();
          else if (dialog.getState().typed !== null) dialog.getState().type(null);
          else return;
          event.preventDefault();
        }}
      >
        <div className="px-4 pt-3.5 pb-2.5">
          <DialogTitle className="text-md">{request.title}</DialogTitle>
          {request.message && (
            <DialogDescription className="mt-0.5 text-base">{request.message}</DialogDescription>
          )}
        </div>
        {request.kind === 'save' && (
          <SaveName dialog={dialog} label={request.nameLabel ?? 'Name:'} inputRef={nameRef} />
        )}
        <div className="flex items-center gap-1 border-line border-b px-3 pb-2.5">
          <ToolbarIconButton
            aria-label="Up one folder"
            title="Up one folder"
            disabled={atTop}
            onClick={() => void dialog.getState().up()}
          >
            <ArrowUp />
          </ToolbarIconButton>
          <PathField dialog={dialog} inputRef={pathRef} onLeave={goToList} />
          {request.createFolder && (
            <ToolbarIconButton
              aria-label="New folder"
              title="New folder"
              active={naming}
              onClick={() => (naming ? endNaming() : setNaming(true))}
            >
              <FolderPlus />
            </ToolbarIconButton>
          )}
        </div>
        <div className="flex min-h-0 flex-1">
          <Places dialog={dialog} />
          <div className="flex min-w-0 flex-1 flex-col">
            {naming && <NewFolder dialog={dialog} onDone={endNaming} />}
            <SortButtons dialog={dialog} />
            <div className="@container flex min-h-0 flex-1 flex-col px-2 pb-1">
              <FolderList dialog={dialog} request={request} listRef={listRef} onTypePath={typePath} />
            </div>
          </div>
        </div>
        <DialogFoot dialog={dialog} request={request} />
      </DialogContent>
    </Dialog>
  );
}

import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '../../../kit/dialogs/Dialog';
import { UiSettingsStore, usePageDialog } from '../UiSettingsStore';
import { SectionList } from './SectionList';
import { SETTINGS_SECTIONS } from './sections';

export function SettingsDialog() {
  const dialog = usePageDialog('settings');
  const open = dialog !== undefined;
  const [active, setActive] = useState('account');
  const [search, setSearch] = useState('');
  const searchRef = useRef<HTMLInputElement>(null);

  useEffect(() => {
    if (!open) setSearch('');
  }, [open]);
  useEffect(() => {
    if (dialog?.section) setActive(dialog.section);
  }, [dialog]);

  function onEscape(event: KeyboardEvent) {
    const focused = document.activeElement;
    // Fields with this attribute handle Escape themselves.
    if (focused?.closest('[data-command-instructions]')) event.preventDefault();
    else if (search && focused === searchRef.current) {
      event.preventDefault();
      setSearch('');
    }
  }

  const section = SETTINGS_SECTIONS.find(({ id }) => id === active) ?? SETTINGS_SECTIONS[0];
  return (
    <Dialog
      open={open}
      onOpenChange={(opens) => !opens && UiSettingsStore.getState().closeDialog('settings')}
    >
      <DialogContent
        showCloseButton={false}
        className="flex h-[min(720px,calc(100dvh-2rem))] flex-col gap-0 overflow-hidden p-0 sm:max-w-[min(1040px,calc(100%-2rem))]"
        onEscapeKeyDown={onEscape}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          searchRef.current?.focus();
        }}
      >
        <DialogHeader className="h-12 shrink-0 flex-row items-center justify-between border-line border-b pr-2.5 pl-5">
          <DialogTitle className="text-md">Settings</DialogTitle>
          <DialogDescription className="sr-only">
            Account, appearance, commands, computer use and plugins on this computer.
          </DialogDescription>
          <DialogClose asChild>
            <ToolbarIconButton aria-label="Close settings">
              <X />
            </ToolbarIconButton>
          </DialogClose>
        </DialogHeader>
        <div className="flex min-h-0 flex-1">
          <SectionList
            searchRef={searchRef}
            search={search}
            onSearch={setSearch}
            active={section?.id ?? ''}
            onActivate={setActive}
          />
          <div
            key={section?.id}
            className="focus-inset min-w-0 flex-1 overflow-y-auto px-8 py-6"
            data-user-only
          >
            {section && <section.Content open={open} />}
          </div>
        </div>
      </DialogContent>
    </Dialog>
  );
}

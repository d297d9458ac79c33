import { useState } from 'react';
import type { StoreApi } from 'zustand/vanilla';
import { GlassInput } from '../kit/controls/Field';
import { GlassButton } from '../kit/controls/GlassButton';
import { FileIcon } from '../kit/fileIcons/FileIcon';
import type { FileDialog } from './fileDialog';

export interface NewFolderProps {
  readonly dialog: StoreApi<FileDialog>;
  onDone(): void;
}

/** Asks for a name and creates a folder, which the dialog then opens. */
export function NewFolder({ dialog, onDone }: NewFolderProps) {
  const [name, setName] = useState('New folder');

  return (
    <form
      className="flex items-center gap-2 border-line border-b px-4 py-2"
      onSubmit={(event) => {
        event.preventDefault();
        void dialog
          .getState()
          .makeFolder(name)
          .then((made) => made && onDone());
      }}
    >
      <FileIcon kind="folder" />
      <GlassInput
        aria-label="Name of the new folder"
        className="h-7 flex-1"
        autoFocus
        spellCheck={false}
        value={name}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
      />
      <GlassButton size="xs" variant="ghost" aria-label="Cancel new folder" onClick={onDone}>
        Cancel
      </GlassButton>
      <GlassButton size="xs" type="submit" disabled={name.trim() === ''}>
        Create folder
      </GlassButton>
    </form>
  );
}

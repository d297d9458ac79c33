import { useEffect } from 'react';
import type { DialogRequest } from '../../shared/pageWire';
import { GlassButton } from '../kit/controls/GlassButton';
import { FileDialogs } from './FileDialogs';
import { askedDialogs, fakeShell, HOME } from './fakeShell';

globalThis.dolvaShell ??= fakeShell;

const FOLDER: DialogRequest = {
  id: 1,
  kind: 'open',
  title: 'Open project folder',
  confirmLabel: 'Open',
  folder: `${HOME}/Projects`,
  files: false,
  folders: true,
  several: false,
  createFolder: true,
  filters: [],
};
const FILES: DialogRequest = {
  ...FOLDER,
  id: 2,
  title: 'Attach files',
  confirmLabel: 'Attach',
  files: true,
  folders: false,
  several: true,
  createFolder: false,
  filters: [
    { name: 'All files', extensions: ['*'] },
    { name: 'PDF documents', extensions: ['pdf'] },
  ],
};
const SAVE: DialogRequest = {
  ...FILES,
  id: 3,
  kind: 'save',
  title: 'Save the drawing',
  nameLabel: 'Save as:',
  confirmLabel: 'Save',
  name: 'Villa Lund.ifc',
  several: false,
  createFolder: true,
  filters: [],
};

function Dialogs() {
  useEffect(() => askedDialogs.emit(FOLDER), []);
  return (
    <div className="flex gap-2">
      <GlassButton onClick={() => askedDialogs.emit(FOLDER)}>Open a folder</GlassButton>
      <GlassButton onClick={() => askedDialogs.emit(FILES)}>Attach files</GlassButton>
      <GlassButton onClick={() => askedDialogs.emit(SAVE)}>Save</GlassButton>
      <FileDialogs />
    </div>
  );
}

export default { Dialogs };

import type { ComponentType } from 'react';
import { COMMANDS } from '../commands/table';
import { useArchicadSelector } from '../editorContext';
import { Confirmation } from './Confirmation';
import { SHARED_DIALOGS } from './table';

/** What the store says is open, over the editor and beside its drawing. */
export function OpenDialogs() {
  const panels = useArchicadSelector((state) => state.panels);
  return (
    <>
      {COMMANDS.map(({ id, Panel }) => Panel && panels.includes(id) && <Panel key={id} command={id} />)}
      <OpenDialog />
      <Confirmation />
    </>
  );
}

function OpenDialog() {
  const dialog = useArchicadSelector((state) => state.dialog);
  if (!dialog) return null;
  if (dialog.id === 'command') {
    const { Dialog } = COMMANDS.find(({ id }) => id === dialog.command) ?? {};
    return Dialog && <Dialog />;
  }
  const { id, ...about } = dialog;
  // The store's type has each of them with what it is about.
  const Shared = SHARED_DIALOGS[id] as ComponentType<typeof about>;
  return <Shared {...about} />;
}

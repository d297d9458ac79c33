import type { ComponentType } from 'react';
import { COMMANDS } from '../commands/table';
import { useArchicadSelector } from '../editorContext';
import { Confirmation } from './Confirmation';
import { SHARED_DIALOGS } from './table';

/** Renders the dialogs and panels that are open according to the store. */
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
  // The type of the store guarantees that these props belong to the dialog.
  const Shared = SHARED_DIALOGS[id] as ComponentType<typeof about>;
  return <Shared {...about} />;
}

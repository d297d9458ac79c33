import { useMemo } from 'react';
import { useStore } from 'zustand';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { parentPath } from '../../files/paths';
import { ExplorerStore } from '../state/ExplorerStore';
import { InlineNameInput } from './InlineNameInput';
import { namesTaken } from './typedName';

/** Replaces the name of an entry while it is being renamed. */
export function RenameInput({ entry }: { readonly entry: ExplorerEntry }) {
  const { path, name, kind } = entry;
  const siblings = useStore(ExplorerStore, ({ dirs }) => dirs[parentPath(path)]?.entries);
  const takenNames = useMemo(
    () => namesTaken(siblings?.filter((other) => other !== entry)),
    [siblings, entry],
  );
  const { renameEntry, cancelRename } = ExplorerStore.getState();

  return (
    <InlineNameInput
      label={`Rename ${name}`}
      initialName={name}
      kind={kind}
      takenNames={takenNames}
      onCancel={cancelRename}
      onCommit={async (newName) => {
        if (newName === name) {
          cancelRename();
          return null;
        }
        const answer = await renameEntry(path, newName);
        return answer.ok ? null : answer.message;
      }}
    />
  );
}

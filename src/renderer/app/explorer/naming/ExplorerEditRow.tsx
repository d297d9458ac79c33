import { useMemo } from 'react';
import { newFileType } from '../../../../shared/newFileTypes';
import { ExplorerStore } from '../state/ExplorerStore';
import { TreeEntryIcon } from '../tree/TreeEntryIcon';
import { placeOfRow, TreeIndent } from '../tree/TreeIndent';
import type { CreateRow } from '../tree/treeRows';
import { InlineNameInput } from './InlineNameInput';
import { uniqueFileName } from './names';
import { namesTaken } from './typedName';

export interface ExplorerEditRowProps {
  readonly row: number;
  readonly content: CreateRow;
  onOpenFile(path: string): void;
}

/** Row in the tree where the user enters the name of a new file or folder. */
export function ExplorerEditRow({ row, content, onOpenFile }: ExplorerEditRowProps) {
  const { depth, creating, siblings } = content;
  const { parent, kind, template } = creating;
  const { createEntry, cancelCreate } = ExplorerStore.getState();
  const extension = kind === 'folder' ? '' : (newFileType(template ?? '')?.ext ?? 'txt');
  const takenNames = useMemo(() => namesTaken(siblings), [siblings]);
  const name = uniqueFileName(kind === 'folder' ? 'New folder' : 'Untitled', extension, takenNames);

  return (
    <div
      role="presentation"
      style={placeOfRow(row, depth, 18)}
      className="absolute inset-x-1 flex items-center gap-1 pr-1"
    >
      <TreeIndent depth={depth} />
      <TreeEntryIcon name={name} kind={kind} />
      <InlineNameInput
        label={kind === 'folder' ? 'New folder name' : 'New file name'}
        initialName={name}
        kind={kind}
        takenNames={takenNames}
        extension={extension}
        onCancel={cancelCreate}
        onCommit={async (newName) => {
          const answer = await createEntry({ parent, kind, template, name: newName });
          if (!answer.ok) return answer.message;
          if (kind === 'file') onOpenFile(answer.path);
          return null;
        }}
      />
    </div>
  );
}

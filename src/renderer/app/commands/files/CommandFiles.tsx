import { useRef } from 'react';
import { toast } from 'sonner';
import type { CommandFile } from '../../../../shared/records/commands';
import { COMMAND_FILE_LIMIT } from '../../../../shared/userCommands';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { focusAfter } from '../../../kit/focusAfter';
import { reporting } from '../../backend/reporting';
import { AttachedFileChip } from './AttachedFileChip';

export interface CommandFilesProps {
  /** Name of the command, shown in the title of the file dialog. */
  readonly title: string;
  readonly listLabel: string;
  readonly files: readonly CommandFile[];
  /** Paths of files that no longer exist. */
  readonly missing: ReadonlySet<string>;
  /** Adds files and returns how many exceeded the limit. */
  readonly onAdd: (files: readonly CommandFile[]) => number;
  readonly onRemove: (path: string) => void;
}

/** List of the files that are attached to a command. */
export function CommandFiles({ title, listLabel, files, missing, onAdd, onRemove }: CommandFilesProps) {
  const addButton = useRef<HTMLButtonElement>(null);

  async function add() {
    const picked = await dolva.dialogs.open({
      mode: 'files',
      multi: true,
      title: `Attach files to ${title}`,
    });
    const leftOut = onAdd(
      picked
        .filter(({ kind }) => kind === 'file')
        .map(({ name, path, size }) => ({ name, local_path: path, size })),
    );
    if (leftOut === 0) return;
    const part = leftOut === 1 ? '1 file was' : `${leftOut} files were`;
    toast.error(`A command keeps up to ${COMMAND_FILE_LIMIT} files; ${part} not added.`);
  }

  return (
    <section aria-label="Files">
      <div className="flex items-center gap-4">
        <div className="flex-1">
          <h4 className="font-medium text-sm">Files</h4>
          <p className="mt-0.5 text-ink-2 text-sm">
            Sent with the instructions as paths on this computer. Dolva opens them when the task needs them.
          </p>
        </div>
        <GlassButton
          ref={addButton}
          size="xs"
          disabled={files.length >= COMMAND_FILE_LIMIT}
          onClick={() => void reporting(add())}
        >
          Add files
        </GlassButton>
      </div>
      {files.length > 0 && (
        <ul aria-label={listLabel} className="mt-2 flex flex-col gap-1.5">
          {files.map((file) => (
            <li key={file.local_path}>
              <AttachedFileChip
                file={file}
                missing={missing.has(file.local_path)}
                onRemove={() => focusAfter(() => onRemove(file.local_path), addButton)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

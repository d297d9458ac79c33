import type { ReactNode } from 'react';
import type { CommandItem } from '../../../../shared/protocol/rest';
import type { CommandFile } from '../../../../shared/records/commands';
import { SettingEntry } from '../../../kit/controls/settings';
import { CommandIconTile } from '../CommandIcon';

export interface CommandEntryProps {
  readonly command: CommandItem;
  /** The user's instructions. Only their first line is shown. */
  readonly text: string;
  readonly files: readonly CommandFile[];
  readonly missing: ReadonlySet<string>;
  /** Summary of the files, such as their number. */
  readonly filesText: string;
  readonly warning?: string;
  readonly control: ReactNode;
  readonly children?: ReactNode;
}

/** Settings row of a built-in command or of one of the user's own. */
export function CommandEntry(props: CommandEntryProps) {
  const { command, text, files, missing, filesText, warning, control, children } = props;
  const missingCount = files.filter((file) => missing.has(file.local_path)).length;
  const [firstLine] = text.trim().split('\n');
  return (
    <SettingEntry
      leading={<CommandIconTile icon={command.icon} />}
      title={
        <>
          {command.title} <span className="font-normal text-ink-3">/{command.id}</span>
        </>
      }
      description={
        <>
          {command.description && <p>{command.description}</p>}
          {firstLine && <p className="truncate text-ink-3">{firstLine}</p>}
          {files.length > 0 && (
            <p className="truncate text-ink-3">
              {filesText}
              {missingCount > 0 && <span className="text-warning"> · {missingCount} missing</span>}
            </p>
          )}
          {warning && <p className="text-warning">{warning}</p>}
        </>
      }
      control={control}
    >
      {children}
    </SettingEntry>
  );
}

export function countFiles(count: number): string {
  return count === 1 ? '1 file' : `${count} files`;
}

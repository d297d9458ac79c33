import { useRef } from 'react';
import type { CommandCatalog } from '../../../../shared/protocol/rest';
import type { UserCommand } from '../../../../shared/records/commands';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { focusAfter } from '../../../kit/focusAfter';
import { catalogHasCommand } from '../commandCatalog';
import { UserCommandEditor } from '../editor/UserCommandEditor';
import { CommandEntry, countFiles } from './CommandEntry';

export interface CommandRowProps {
  readonly command: UserCommand;
  readonly catalog: CommandCatalog | null;
  readonly missing: ReadonlySet<string>;
  readonly expanded: boolean;
  readonly onToggle: (expanded: boolean) => void;
}

/** Settings row of one of the user's own commands, or its editor while it is expanded. */
export function CommandRow({ command, catalog, missing, expanded, onToggle }: CommandRowProps) {
  const { id, text, files } = command;
  const editButton = useRef<HTMLButtonElement>(null);
  if (expanded) {
    return (
      <UserCommandEditor
        command={command}
        catalog={catalog}
        missing={missing}
        onClose={() => focusAfter(() => onToggle(false), editButton)}
      />
    );
  }
  return (
    <CommandEntry
      command={command}
      text={text}
      files={files}
      missing={missing}
      filesText={countFiles(files.length)}
      warning={
        catalogHasCommand(catalog, id)
          ? `Dolva has its own /${id} command, so this one is hidden. Rename it to use it.`
          : undefined
      }
      control={
        <GlassButton ref={editButton} size="xs" onClick={() => onToggle(true)}>
          Edit
        </GlassButton>
      }
    />
  );
}

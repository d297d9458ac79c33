import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { CommandCatalog } from '../../../../shared/protocol/rest';
import type { UserCommand } from '../../../../shared/records/commands';
import { isServiceLocal } from '../../buildSettings';
import { MY_COMMANDS_CATEGORY } from '../commandCatalog';
import { UserCommandEditor } from '../editor/UserCommandEditor';
import { unsavedDraft } from '../editor/unsavedDrafts';
import { UserCommandsStore } from '../UserCommandsStore';
import { CommandCategory } from './CommandCategory';
import { CommandRow } from './CommandRow';

export interface UserCommandListProps {
  readonly catalog: CommandCatalog | null;
  readonly missing: ReadonlySet<string>;
  readonly creating: boolean;
  readonly onCreatingChange: (creating: boolean) => void;
}

export function UserCommandList({ catalog, missing, creating, onCreatingChange }: UserCommandListProps) {
  const commands = useStore(UserCommandsStore, (state) => state.commands);
  const [edited, setEdited] = useState<UserCommand | null>(() => commands.find(unsavedDraft) ?? null);
  useEffect(() => {
    if (creating) setEdited(null);
  }, [creating]);

  // Another window may delete the command. Its editor stays open, so that the user's text isn't lost.
  const isGone = edited !== null && !commands.some(({ id }) => id === edited.id);
  const rows = isGone ? [...commands, edited] : commands;

  return (
    <CommandCategory title={MY_COMMANDS_CATEGORY.title}>
      {creating && (
        <UserCommandEditor catalog={catalog} missing={missing} onClose={() => onCreatingChange(false)} />
      )}
      {rows.length === 0 && !creating && (
        <p className="py-3 text-ink-2">
          You have no commands of your own yet. Make one with New command
          {/* The local agent has no tool that saves commands. */}
          {isServiceLocal() ? '.' : ', or ask Dolva in a chat to save what it just did as a command.'}
        </p>
      )}
      {rows.map((command) => (
        <CommandRow
          key={command.id}
          command={command}
          catalog={catalog}
          missing={missing}
          expanded={command.id === edited?.id}
          onToggle={(expanded) => {
            setEdited(expanded ? command : null);
            if (expanded) onCreatingChange(false);
          }}
        />
      ))}
    </CommandCategory>
  );
}

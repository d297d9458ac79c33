import { X } from 'lucide-react';
import type { CommandCatalog } from '../../../../shared/protocol/rest';
import { CommandIcon } from '../../../app/commands/CommandIcon';
import { findCatalogCommand } from './matchCommands';

const ACTIVE = 'Active for the rest of this chat.';

export interface ActiveCommandChipsProps {
  readonly ids: readonly string[];
  readonly catalog: CommandCatalog | null;
  readonly onRemove?: (id: string) => void;
}

export function ActiveCommandChips({ ids, catalog, onRemove }: ActiveCommandChipsProps) {
  if (ids.length === 0) return null;
  return (
    <ul aria-label="Active commands" className="flex flex-wrap gap-1 px-2.5 pt-2.5">
      {ids.map((id) => {
        const command = findCatalogCommand(catalog, id)?.command;
        const label = command?.title ?? `/${id}`;
        return (
          <li
            key={id}
            title={command ? `${command.description}\n${ACTIVE}` : ACTIVE}
            className="flex h-6 max-w-full items-center gap-1 rounded-full bg-accent-soft pr-1 pl-2 text-accent-ink text-sm"
          >
            <CommandIcon name={command?.icon ?? ''} className="size-3.5 shrink-0" />
            <span className="truncate pr-1">{label}</span>
            {onRemove && (
              <button
                type="button"
                aria-label={`Turn off ${label}`}
                className="grid size-4.5 shrink-0 place-items-center rounded-full hover:bg-hover"
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => onRemove(id)}
              >
                <X className="size-3" />
              </button>
            )}
          </li>
        );
      })}
    </ul>
  );
}

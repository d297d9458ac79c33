import { cn } from '../../../../kit/cn';
import { actionOf, commandContext } from '../../commands/availability';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { NavigatorItem } from '../../editorTypes';
import { entryState, type NavigatorEntry, type NavigatorPlace, navigatorTools } from './navigatorEntries';

/** Buttons for the most frequent actions in a map. */
export function NavigatorToolbar(props: {
  readonly item: NavigatorItem | null;
  readonly place: NavigatorPlace;
}) {
  return (
    <div
      role="toolbar"
      aria-label="Navigator tools"
      className="flex h-[33px] shrink-0 items-center gap-0.5 px-2"
    >
      {navigatorTools(props.item, props.place).map((entry, at) => (
        <NavigatorTool
          key={entry.command.label}
          entry={entry}
          isIdle={entry.isIdle === true}
          // Buttons that delete are separated from the others.
          className={at > 0 && entry.command.id.endsWith('elete') ? 'ml-auto' : ''}
        />
      ))}
    </div>
  );
}

export interface NavigatorToolProps {
  readonly entry: NavigatorEntry;
  /** Whether there is no item that the button could act on. */
  readonly isIdle?: boolean;
  readonly className?: string;
}

export function NavigatorTool({ entry, isIdle = false, className }: NavigatorToolProps) {
  const editor = useArchicad();
  const context = useArchicadSelector(commandContext);
  const { disabled, title } = entryState(entry, context);
  const { label, icon: Icon } = entry.command;
  return (
    <button
      type="button"
      aria-label={label}
      title={title}
      disabled={disabled || isIdle}
      className={cn(
        'flex h-7 w-[30px] items-center justify-center rounded-[6px] text-(--ac-icon)',
        'enabled:hover:bg-(--ac-hover) enabled:active:bg-(--ac-pressed) disabled:opacity-45',
        className,
      )}
      onClick={() => actionOf(entry.command)?.(editor)}
    >
      {Icon && <Icon />}
    </button>
  );
}

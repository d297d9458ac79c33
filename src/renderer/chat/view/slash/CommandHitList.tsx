import { useLayoutEffect, useRef } from 'react';
import { CommandIcon } from '../../../app/commands/CommandIcon';
import { cn } from '../../../kit/cn';
import { Tooltip, TooltipTrigger } from '../../../kit/controls/Tooltip';
import { CommandDetailCard } from './CommandDetailCard';
import { HighlightedTitle } from './HighlightedTitle';
import type { CommandMatch } from './matchCommands';
import type { SlashMenu } from './useSlashMenu';

/**
 * Shows the matching commands by category. The focus stays in the text field, which refers to the active
 * option.
 */
export function CommandHitList({ menu }: { readonly menu: SlashMenu }) {
  const { groups, active, listId, optionId, setActive, pick } = menu;
  return (
    <div
      role="listbox"
      id={listId}
      aria-label="Commands"
      className="max-h-[min(340px,48vh,var(--radix-popover-content-available-height))] overflow-y-auto p-1"
    >
      {groups.map(({ category, matches }) => (
        // biome-ignore lint/a11y/useSemanticElements: a listbox may only contain groups and options.
        <div key={category.id} role="group" aria-label={category.title}>
          <div aria-hidden="true" className="px-2 pt-1.5 pb-0.5 text-ink-3 text-xs">
            {category.title}
          </div>
          {matches.map((match) => (
            <Option
              key={match.command.id}
              match={match}
              id={optionId(match.command.id)}
              active={match === active}
              onHover={() => setActive(match.command.id)}
              onPick={() => pick(match.command.id)}
            />
          ))}
        </div>
      ))}
    </div>
  );
}

interface OptionProps {
  readonly match: CommandMatch;
  readonly id: string;
  readonly active: boolean;
  onHover(): void;
  onPick(): void;
}

function Option({ match, id, active, onHover, onPick }: OptionProps) {
  const { command, hits } = match;
  const option = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (active) option.current?.scrollIntoView({ block: 'nearest' });
  }, [active]);
  return (
    <Tooltip open={active}>
      <TooltipTrigger asChild>
        {/* biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the text field. */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the text field handles the keys. */}
        <div
          ref={option}
          role="option"
          id={id}
          aria-selected={active}
          // The scroll margin keeps the heading of a category visible above its first option.
          className={cn(
            'flex min-h-row scroll-mt-7 items-center gap-2 rounded-sm px-2 py-1',
            active && 'bg-selected',
          )}
          onPointerMove={active ? undefined : onHover}
          onClick={onPick}
        >
          <CommandIcon name={command.icon} className="size-4 shrink-0 text-ink-3" />
          <span className="max-w-full shrink-0 truncate">
            <HighlightedTitle title={command.title} hits={hits} />
          </span>
          <span className="min-w-0 flex-1 truncate text-ink-3 text-sm @max-[397px]:hidden">
            {command.description}
          </span>
        </div>
      </TooltipTrigger>
      <CommandDetailCard match={match} />
    </Tooltip>
  );
}

import { CommandIcon } from '../../../app/commands/CommandIcon';
import { TooltipContent } from '../../../kit/controls/Tooltip';
import type { CommandMatch } from './matchCommands';

/** Shows a command beside the list, with the text that its row may cut off. */
export function CommandDetailCard({ match: { command, category } }: { readonly match: CommandMatch }) {
  return (
    <TooltipContent
      side="left"
      align="start"
      sideOffset={14}
      className="pointer-events-none w-62 animate-none text-wrap rounded-lg border border-line bg-raised p-3 text-ink shadow-md"
    >
      <div className="font-medium text-base">{command.title}</div>
      <div className="mt-0.5 flex items-center gap-1.5 text-ink-3">
        <CommandIcon name={command.icon} className="size-3.5" />
        {category.title}
      </div>
      {command.description && <p className="mt-2 text-ink-2">{command.description}</p>}
    </TooltipContent>
  );
}

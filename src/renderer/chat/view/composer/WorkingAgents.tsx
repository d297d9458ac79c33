import { Popover, PopoverTrigger } from '../../../kit/menus/Popover';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import type { WorkingAgent } from '../model/liveActivity';
import { PickerPopover } from '../pickers/PickerPopover';
import { RunningIndicator } from '../run/RunningIndicator';

export interface WorkingAgentsProps {
  readonly agents: readonly WorkingAgent[];
}

/** Shows how many subagents are working for the active run, and which ones. */
export function WorkingAgents({ agents }: WorkingAgentsProps) {
  if (agents.length === 0) return null;
  return (
    <Popover>
      <PopoverTrigger
        className="flex h-6 items-center gap-2 self-start rounded-full border border-line bg-surface px-2.5 text-ink-2 text-sm hover:text-ink"
        onMouseDown={(event) => event.preventDefault()}
      >
        <RunningIndicator compact />
        working {agents.length}
      </PopoverTrigger>
      <PickerPopover align="start" className="w-auto max-w-72 py-2">
        <ul>
          {agents.map((agent) => (
            <li key={agent.id} {...contentLanguage} className="truncate py-0.5">
              {agent.title}
            </li>
          ))}
        </ul>
      </PickerPopover>
    </Popover>
  );
}

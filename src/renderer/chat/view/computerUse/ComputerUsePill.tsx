import { RotateCcw, Square } from 'lucide-react';
import { Collapsible } from 'radix-ui';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { reporting } from '../../../app/backend/reporting';
import { UiSettingsStore } from '../../../app/settings/UiSettingsStore';
import { cn } from '../../../kit/cn';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { computerActiveChats } from './computerActiveChats';
import './computerUsePill.css';

const ACTION_CHARACTERS = 40;

/** Shows that the agent is controlling another program, with a button that stops it. */
export function ComputerUsePill() {
  const { active, kill_switch_armed, target_app, last_action } = useStore(
    UiSettingsStore,
    (state) => state.computer,
  );
  const chats = useStore(ChatSessionStore, computerActiveChats);

  function stop() {
    for (const chatId of chats.split(',').filter(Boolean)) ChatSessionStore.getState().cancelRun(chatId);
    void reporting(dolva.computer.setActive(false));
  }

  return (
    <div className="pointer-events-none fixed inset-x-0 bottom-5 z-160 grid justify-items-center *:[grid-area:1/1]">
      <Pill
        open={kill_switch_armed}
        dotClassName="bg-[#ff6b64]"
        icon={<RotateCcw />}
        action="Reset"
        onAction={() => void reporting(dolva.computer.resetKillSwitch())}
      >
        Kill switch triggered
      </Pill>
      <Pill
        open={!kill_switch_armed && (active || chats !== '')}
        dotClassName="animate-pulse bg-[#a79bff]"
        icon={<Square className="fill-current" />}
        action="Stop"
        onAction={stop}
      >
        {target_app ? `Controlling ${target_app}` : 'Computer use active'}
        {last_action && <span className="opacity-60"> · {cut(last_action)}</span>}
      </Pill>
    </div>
  );
}

interface PillProps {
  readonly open: boolean;
  readonly dotClassName: string;
  readonly icon: ReactNode;
  readonly action: string;
  readonly onAction: () => void;
  readonly children: ReactNode;
}

function Pill({ open, dotClassName, icon, action, onAction, children }: PillProps) {
  return (
    <Collapsible.Root open={open}>
      <Collapsible.Content className="computer-use-pill glass-dark pointer-events-auto flex h-9 items-center gap-2.5 rounded-full pr-1 pl-3.5 text-sm shadow-lg">
        <span aria-hidden="true" className={cn('size-2 shrink-0 rounded-full', dotClassName)} />
        <span role="status" className="max-w-[420px] truncate">
          {children}
        </span>
        <button
          type="button"
          className="flex h-7 items-center gap-1.5 rounded-full bg-white/12 px-3 font-medium transition-colors hover:bg-white/20 [&_svg]:size-3"
          onClick={onAction}
        >
          {icon}
          {action}
        </button>
      </Collapsible.Content>
    </Collapsible.Root>
  );
}

function cut(action: string): string {
  return action.length > ACTION_CHARACTERS ? `${action.slice(0, ACTION_CHARACTERS - 1)}…` : action;
}

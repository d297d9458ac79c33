import type { ReactNode } from 'react';
import { cn } from '../kit/cn';
import { Hint } from '../kit/controls/Tooltip';
import { ToolbarIconButton } from '../kit/controls/toolbar';

export interface HeaderButtonProps {
  readonly title: string;
  readonly active?: boolean;
  readonly className?: string;
  readonly children: ReactNode;
  onClick(): void;
}

export function HeaderButton({ title, active, className, children, onClick }: HeaderButtonProps) {
  return (
    <Hint content={title} side="bottom">
      <ToolbarIconButton
        aria-label={title}
        aria-pressed={active}
        className={cn(active ? 'text-ink-2' : 'text-ink-3', className)}
        onClick={onClick}
      >
        {children}
      </ToolbarIconButton>
    </Hint>
  );
}

import type { ReactNode } from 'react';
import { cn } from '../../../kit/cn';
import { useCommand } from '../commands/useCommand';
import type { EditorCommand } from '../editorTypes';

export interface CommandButtonProps {
  readonly command: EditorCommand;
  /** How it looks in its bar. */
  readonly className: string;
  readonly children: ReactNode;
}

/** Does what a command does, and shows no more than an icon. */
export function CommandButton({ command, className, children }: CommandButtonProps) {
  const { label, title, disabled, run } = useCommand(command);
  return (
    <button
      type="button"
      aria-label={label}
      title={title}
      disabled={disabled}
      className={cn(
        'focus-inset flex shrink-0 items-center justify-center enabled:hover:bg-(--ac-hover)',
        className,
      )}
      onClick={run}
    >
      {children}
    </button>
  );
}

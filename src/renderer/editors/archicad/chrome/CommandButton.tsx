import type { ReactNode } from 'react';
import { cn } from '../../../kit/cn';
import { useCommand } from '../commands/useCommand';
import type { EditorCommand } from '../editorTypes';

export interface CommandButtonProps {
  readonly command: EditorCommand;
  /** Classes for the look of the button in its bar. */
  readonly className: string;
  readonly children: ReactNode;
}

/** Icon button that runs a command. */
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

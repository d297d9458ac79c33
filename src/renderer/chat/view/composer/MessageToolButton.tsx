import type { ReactNode } from 'react';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';

export interface MessageToolButtonProps {
  readonly label: string;
  readonly disabled?: boolean;
  readonly onClick: () => void;
  readonly children: ReactNode;
}

/** A button below the message. Clicking it leaves the focus and the caret in the text. */
export function MessageToolButton({ label, ...rest }: MessageToolButtonProps) {
  return (
    <ToolbarIconButton
      aria-label={label}
      title={label}
      onMouseDown={(event) => event.preventDefault()}
      {...rest}
    />
  );
}

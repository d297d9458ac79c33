import { Mic } from 'lucide-react';
import { ToolbarIconButton } from '../../../kit/toolbar';

const LABEL = 'Dictate a message';

export interface DictateButtonProps {
  readonly disabled?: boolean;
  readonly onDictate: () => void;
}

export function DictateButton({ disabled, onDictate }: DictateButtonProps) {
  return (
    <ToolbarIconButton
      aria-label={LABEL}
      title={LABEL}
      disabled={disabled}
      onMouseDown={(event) => event.preventDefault()}
      onClick={onDictate}
    >
      <Mic />
    </ToolbarIconButton>
  );
}

import { Mic } from 'lucide-react';
import { buildSettings } from '../../../app/buildSettings';
import { MessageToolButton } from './MessageToolButton';

export interface DictateButtonProps {
  readonly disabled?: boolean;
  readonly onDictate: () => void;
}

export function DictateButton({ disabled, onDictate }: DictateButtonProps) {
  if (buildSettings().dictation === 'none') return null;
  return (
    <MessageToolButton label="Dictate a message" disabled={disabled} onClick={onDictate}>
      <Mic />
    </MessageToolButton>
  );
}

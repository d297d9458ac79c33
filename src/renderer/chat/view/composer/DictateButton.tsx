import { Mic } from 'lucide-react';
import { isServiceLocal } from '../../../app/buildSettings';
import { MessageToolButton } from './MessageToolButton';

export interface DictateButtonProps {
  readonly disabled?: boolean;
  readonly onDictate: () => void;
}

export function DictateButton({ disabled, onDictate }: DictateButtonProps) {
  if (isServiceLocal()) return null;
  return (
    <MessageToolButton label="Dictate a message" disabled={disabled} onClick={onDictate}>
      <Mic />
    </MessageToolButton>
  );
}

import type { KeyboardEvent } from 'react';
import { GlassInput } from '../../../kit/controls/Field';

export interface RenameFieldProps {
  readonly name: string;
  /**
   * Called with the new name, or with the old one if the user cancelled. `byKey` is true after Enter or
   * Escape, when the focus must move to another element.
   */
  onDone(name: string, byKey: boolean): void;
}

export function RenameField({ name, onDone }: RenameFieldProps) {
  const pressed = (event: KeyboardEvent<HTMLInputElement>) => {
    // An input method that is composing text needs both keys itself.
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The key would otherwise also press the element that gets the focus.
    event.preventDefault();
    onDone(event.key === 'Enter' ? event.currentTarget.value : name, true);
  };
  return (
    <GlassInput
      aria-label="Chat name"
      autoFocus
      autoComplete="off"
      className="h-row px-[7px]"
      defaultValue={name}
      onFocus={(event) => event.target.select()}
      onBlur={(event) => onDone(event.target.value, false)}
      onKeyDown={pressed}
    />
  );
}

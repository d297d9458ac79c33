import type { KeyboardEvent } from 'react';
import { GlassInput } from '../../../kit/Field';

export interface RenameFieldProps {
  readonly name: string;
  /** Answers the same name when the user gave up. A key leaves the focus to whoever follows the field. */
  onDone(name: string, byKey: boolean): void;
}

export function RenameField({ name, onDone }: RenameFieldProps) {
  const pressed = (event: KeyboardEvent<HTMLInputElement>) => {
    // While an input method composes, both keys belong to it.
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The key would go on to press whatever takes the focus.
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

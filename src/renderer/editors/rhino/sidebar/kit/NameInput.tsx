import { type KeyboardEvent, useRef } from 'react';

export interface NameInputProps {
  /** The current name, or empty for a new item. */
  readonly name?: string;
  readonly label: string;
  /**
   * Called with the new name when the field loses the focus, unless the name is unchanged or the user pressed
   * Escape. `isByKeyboard` tells whether the user has finished the name with a key.
   */
  onSubmit(name: string, isByKeyboard: boolean): void;
  onDone(): void;
}

/** A field for renaming an item in place, or for naming a new one. */
export function NameInput({ name = '', label, onSubmit, onDone }: NameInputProps) {
  const endedBy = useRef<string>(null);

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    // The field of a new item disappears, so Tab has no next field.
    const keys = name === '' && !event.shiftKey ? ['Enter', 'Escape', 'Tab'] : ['Enter', 'Escape'];
    if (event.nativeEvent.isComposing || !keys.includes(event.key)) return;
    endedBy.current = event.key;
    event.preventDefault();
    event.currentTarget.blur();
  }

  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just opened this field
      autoFocus
      type="text"
      aria-label={label}
      placeholder={name === '' ? label : undefined}
      spellCheck={false}
      className="field h-5.5 w-full min-w-0 rounded-sm px-1.5 text-ink text-sm"
      defaultValue={name}
      onFocus={({ target }) => target.select()}
      onKeyDown={onKeyDown}
      onBlur={({ target }) => {
        const typed = target.value.trim();
        const isCancelled = endedBy.current === 'Escape';
        if (!isCancelled && typed !== '' && typed !== name) onSubmit(typed, endedBy.current !== null);
        onDone();
      }}
    />
  );
}

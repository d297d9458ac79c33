import { type KeyboardEvent, useRef } from 'react';

export interface NameInputProps {
  /** The current name, or empty for a new item. */
  readonly name?: string;
  readonly label: string;
  /**
   * Called with the new name when the field loses the focus, unless the name is unchanged or the user pressed
   * Escape.
   */
  onSubmit(name: string): void;
  onDone(): void;
}

/** A field for renaming an item in place, or for naming a new one. */
export function NameInput({ name = '', label, onSubmit, onDone }: NameInputProps) {
  const isCancelled = useRef(false);

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    isCancelled.current = event.key === 'Escape';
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
        if (!isCancelled.current && typed !== '' && typed !== name) onSubmit(typed);
        onDone();
      }}
    />
  );
}

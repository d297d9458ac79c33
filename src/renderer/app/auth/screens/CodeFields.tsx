import type { ClipboardEvent, InputEvent, KeyboardEvent, RefObject } from 'react';
import { cn } from '../../../kit/cn';
import { GlassInput } from '../../../kit/controls/Field';
import { narrowText } from '../../../kit/text/text';

export const EMPTY_CODE: readonly string[] = ['', '', '', '', '', ''];

interface CodeFieldsProps {
  readonly digits: readonly string[];
  readonly disabled: boolean;
  readonly invalid: boolean;
  readonly first: RefObject<HTMLInputElement | null>;
  onChange(digits: readonly string[]): void;
}

/** Six one-character fields that behave like a single field when typing, pasting and moving the caret. */
export function CodeFields({ digits, disabled, invalid, first, onChange }: CodeFieldsProps) {
  const focus = (from: HTMLInputElement, place: number) => {
    const field = from.parentElement?.children[place];
    if (field instanceof HTMLInputElement) field.focus();
  };

  const fill = (field: HTMLInputElement, place: number, digit: string) => {
    onChange(digits.with(place, narrowText(digit)));
    if (digit) focus(field, place + 1);
  };

  /**
   * Replaces the digit wherever the caret is. Typing the same digit again wouldn't trigger a change event.
   */
  const type = (event: InputEvent<HTMLInputElement>, place: number) => {
    event.preventDefault();
    const digit = narrowText(event.data ?? '')
      .replace(/[^0-9]/g, '')
      .at(-1);
    if (digit) fill(event.currentTarget, place, digit);
  };

  const walk = (event: KeyboardEvent<HTMLInputElement>, place: number) => {
    const step = { ArrowLeft: -1, ArrowRight: 1, Backspace: digits[place] ? 0 : -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    focus(event.currentTarget, place + step);
  };

  const paste = (event: ClipboardEvent<HTMLInputElement>) => {
    event.preventDefault();
    const pasted = narrowText(event.clipboardData.getData('text')).replace(/[^0-9]/g, '');
    if (pasted.length !== digits.length) return;
    onChange([...pasted]);
    focus(event.currentTarget, digits.length - 1);
  };

  return (
    <div className="flex justify-between">
      {digits.map((digit, place) => (
        <GlassInput
          // biome-ignore lint/suspicious/noArrayIndexKey: a digit is identified only by its position.
          key={place}
          ref={place === 0 ? first : undefined}
          inputMode="numeric"
          autoComplete={place === 0 ? 'one-time-code' : 'off'}
          maxLength={1}
          aria-label={`Digit ${place + 1}`}
          aria-invalid={invalid || undefined}
          className={cn(
            'h-13 w-11.5 px-0 text-center font-medium text-2xl tabular-nums',
            place === 3 && 'ml-2',
          )}
          value={digit}
          disabled={disabled}
          onBeforeInput={(event) => type(event, place)}
          onChange={({ currentTarget }) => fill(currentTarget, place, currentTarget.value)}
          onFocus={(event) => event.currentTarget.select()}
          onKeyDown={(event) => walk(event, place)}
          onPaste={paste}
        />
      ))}
    </div>
  );
}

import { Globe, Lock } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useState } from 'react';
import { buildSettings } from '../../app/buildSettings';
import { GlassInput } from '../../kit/controls/Field';
import { displayAddress, normalizeAddress } from './addresses';

export interface AddressFieldProps {
  readonly address: string;
  readonly inputRef: RefObject<HTMLInputElement | null>;
  onLoad(address: string): void;
  /** Called when the focus should return to the page. */
  onLeave(): void;
}

/** Shows the address of the page. The user can type an address, a path or words to search for. */
export function AddressField({ address, inputRef, onLoad, onLeave }: AddressFieldProps) {
  /** Null until the user types. */
  const [typed, setTyped] = useState<string | null>(null);
  const Icon = /^https:/i.test(address) ? Lock : Globe;
  const pressed = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') {
      const wanted = normalizeAddress(event.currentTarget.value, buildSettings().webSearch);
      if (wanted !== null) onLoad(wanted);
    } else if (event.key !== 'Escape') return;
    setTyped(null);
    onLeave();
  };
  return (
    <div className="relative min-w-0 flex-1">
      <Icon
        aria-hidden="true"
        className="pointer-events-none absolute top-1/2 left-2 size-3.5 -translate-y-1/2 text-ink-3"
      />
      <GlassInput
        ref={inputRef}
        aria-label="Address"
        placeholder="Search or enter address"
        autoComplete="off"
        spellCheck={false}
        className="h-7 pl-7 text-sm"
        value={typed ?? displayAddress(address)}
        onChange={(event) => setTyped(event.target.value)}
        onFocus={(event) => event.currentTarget.select()}
        onBlur={() => setTyped(null)}
        onMouseDown={(event) => {
          // Otherwise the click would remove the selection.
          if (document.activeElement === event.currentTarget) return;
          event.preventDefault();
          event.currentTarget.focus();
        }}
        onKeyDown={pressed}
      />
    </div>
  );
}

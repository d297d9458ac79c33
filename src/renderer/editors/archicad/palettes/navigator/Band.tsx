import { type ReactNode, useId } from 'react';
import { cn } from '../../../../kit/cn';
import { DisclosureIcon } from '../../chrome/icons/controls';

export interface BandProps {
  readonly label: string;
  readonly isOpen: boolean;
  onToggle(): void;
  readonly children: ReactNode;
}

/** Heading that shows and hides its content. */
export function Band({ label, isOpen, onToggle, children }: BandProps) {
  const id = useId();
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        className="focus-inset flex h-[23px] shrink-0 items-center gap-1.5 border-(--ac-separator) border-y bg-(--ac-band) px-2 text-left font-medium text-(--ac-text-2) text-xs hover:text-(--ac-text)"
        onClick={onToggle}
      >
        <DisclosureIcon className={cn('transition-transform', isOpen && 'rotate-90')} />
        {label}
      </button>
      {isOpen && (
        <div id={id} className="min-h-0 overflow-y-auto px-2 py-2">
          {children}
        </div>
      )}
    </>
  );
}

import { cn } from '../cn';

export interface ToggleSwitchProps {
  readonly checked: boolean;
  readonly disabled?: boolean;
  readonly label: string;
  onClick(): void;
}

export function ToggleSwitch({ checked, disabled, label, onClick }: ToggleSwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={label}
      disabled={disabled}
      onClick={onClick}
      className={cn(
        'relative h-[22px] w-10 shrink-0 rounded-full transition-colors duration-base',
        'disabled:pointer-events-none disabled:opacity-50',
        checked ? 'bg-accent' : 'bg-track hover:bg-track-hover',
      )}
    >
      <span
        className={cn(
          'absolute top-[3px] left-[3px] size-4 rounded-full bg-white shadow-sm transition-transform duration-base ease-out',
          checked && 'translate-x-[18px]',
        )}
      />
    </button>
  );
}

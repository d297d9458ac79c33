import { Check } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import type { ComponentType, ReactNode } from 'react';
import { cn } from '../cn';

export interface SettingsSectionHeaderProps {
  readonly title: string;
  readonly action?: ReactNode;
}

export function SettingsSectionHeader({ title, action }: SettingsSectionHeaderProps) {
  return (
    <header className="flex min-h-8 items-center justify-between gap-4">
      <h2 className="font-medium text-lg">{title}</h2>
      {action}
    </header>
  );
}

export interface SettingEntryProps {
  readonly title: ReactNode;
  readonly description?: ReactNode;
  readonly control?: ReactNode;
  readonly leading?: ReactNode;
  readonly children?: ReactNode;
}

/** A row in a section of the settings. */
export function SettingEntry({ title, description, control, leading, children }: SettingEntryProps) {
  return (
    <div className="border-line border-b py-4 last:border-b-0">
      <div className="flex min-h-8 items-center gap-4">
        {leading}
        <div className="min-w-0 flex-1">
          <div className="font-medium">{title}</div>
          {description && <div className="mt-0.5 text-ink-2 text-sm">{description}</div>}
        </div>
        {control && <div className="flex shrink-0 items-center gap-2">{control}</div>}
      </div>
      {children}
    </div>
  );
}

export interface SegmentedOption<Id extends string> {
  readonly id: Id;
  readonly label: string;
  readonly icon?: ComponentType<{ className?: string }>;
}

export interface SegmentedChoiceProps<Id extends string> {
  readonly label: string;
  readonly options: readonly SegmentedOption<Id>[];
  readonly value: Id;
  onChange(id: Id): void;
}

export function SegmentedChoice<Id extends string>(props: SegmentedChoiceProps<Id>) {
  const { label, options, value, onChange } = props;
  return (
    <RadioGroup.Root
      aria-label={label}
      orientation="horizontal"
      value={value}
      // The radio group only knows strings, but each one is the id of an option.
      onValueChange={(id) => onChange(id as Id)}
      className="inline-flex gap-0.5 rounded-lg bg-sunken p-0.5"
    >
      {options.map(({ id, label: text, icon: Icon }) => (
        <RadioGroup.Item
          key={id}
          value={id}
          className={cn(
            'flex h-7 items-center gap-1.5 rounded-md px-2.5 text-ink-2 text-sm transition-colors hover:text-ink',
            'data-[state=checked]:bg-raised data-[state=checked]:text-ink data-[state=checked]:ring-1 data-[state=checked]:ring-track',
          )}
        >
          {Icon && <Icon className="size-3.5" />}
          {text}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}

export function StatusPill({ ok, children }: { readonly ok: boolean; readonly children: ReactNode }) {
  return (
    <span
      className={cn(
        'inline-flex h-5 shrink-0 items-center gap-1 whitespace-nowrap rounded-full px-2 text-xs',
        ok ? 'bg-pressed font-medium text-ink' : 'bg-hover text-ink-3',
      )}
    >
      {ok && <Check className="size-3" aria-hidden="true" />}
      {children}
    </span>
  );
}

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

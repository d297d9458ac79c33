import { RadioGroup } from 'radix-ui';
import type { ComponentType } from 'react';
import { cn } from '../cn';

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

import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../../../kit/cn';
import { effortLabel } from './modelChoice';
import { OptionList } from './OptionList';

export interface EffortPickerProps {
  readonly efforts: readonly string[];
  readonly effort: string;
  onChange(effort: string): void;
}

export function EffortPicker({ efforts, effort, onChange }: EffortPickerProps) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        aria-expanded={open}
        className="focus-inset flex w-full items-center gap-2 rounded-sm px-2 py-1 text-left hover:bg-hover"
        onClick={() => setOpen(!open)}
      >
        <span className="min-w-0 flex-1">
          <span className="block text-ink-3 text-xs">Reasoning</span>
          {effortLabel(effort)}
        </span>
        <ChevronDown className={cn('size-4 text-ink-3 transition-transform', open && 'rotate-180')} />
      </button>
      {open && (
        <OptionList
          label="Reasoning effort"
          options={efforts.map((id) => ({
            id,
            title: effortLabel(id),
            hint: id === 'auto' ? 'Picked for each message' : undefined,
          }))}
          selected={effort}
          onSelect={onChange}
        />
      )}
    </>
  );
}

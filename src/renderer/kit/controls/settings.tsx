import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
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
      <div className="flex min-h-8 flex-wrap items-center gap-x-4 gap-y-2">
        {leading}
        <div className="min-w-0 flex-[1_1_176px]">
          <div className="font-medium">{title}</div>
          {description && <div className="mt-0.5 text-ink-2 text-sm">{description}</div>}
        </div>
        {control && <div className="flex shrink-0 items-center gap-2">{control}</div>}
      </div>
      {children}
    </div>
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

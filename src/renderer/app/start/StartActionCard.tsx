import type { LucideIcon } from 'lucide-react';

export interface StartActionCardProps {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly hint: string;
  readonly shortcut?: string;
  onClick(): void;
}

export function StartActionCard({ icon: Icon, title, hint, shortcut, onClick }: StartActionCardProps) {
  return (
    <button
      type="button"
      className="flex w-full items-center gap-4 rounded-xl border bg-surface p-4 text-left shadow-sm transition-colors hover:border-line-strong hover:bg-raised active:bg-pressed active:shadow-none"
      onClick={onClick}
    >
      <span className="flex size-10 shrink-0 items-center justify-center rounded-lg bg-sunken text-ink-2">
        <Icon aria-hidden="true" className="size-5" strokeWidth={1.5} />
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex items-baseline justify-between font-medium text-md">
          {title}
          {shortcut && <kbd className="font-normal font-sans text-ink-3 text-sm">{shortcut}</kbd>}
        </span>
        <span className="block text-ink-3">{hint}</span>
      </span>
    </button>
  );
}

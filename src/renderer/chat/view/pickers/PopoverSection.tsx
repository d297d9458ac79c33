import type { ReactNode } from 'react';

export interface PopoverSectionProps {
  readonly label: string;
  readonly children: ReactNode;
}

export function PopoverSection({ label, children }: PopoverSectionProps) {
  return (
    <section>
      <h3 className="px-2 pt-1 pb-0.5 text-ink-3 text-xs">{label}</h3>
      {children}
    </section>
  );
}

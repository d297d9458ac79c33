import { type ReactNode, useId } from 'react';

export interface CommandCategoryProps {
  readonly title: string;
  readonly children: ReactNode;
}

export function CommandCategory({ title, children }: CommandCategoryProps) {
  const id = useId();
  return (
    <section aria-labelledby={id} className="mt-6">
      <h3 id={id} className="font-medium text-ink-3 text-xs uppercase tracking-wider">
        {title}
      </h3>
      {children}
    </section>
  );
}

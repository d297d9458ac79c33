import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../../../../kit/cn';
import { Hint } from '../../../../kit/controls/Tooltip';

type Children = { readonly children?: ReactNode };

export const RhinoPanelTitle = ({ children }: Children) => (
  <h2 className="flex h-6 shrink-0 items-center truncate px-2 font-semibold text-sm">{children}</h2>
);

export const RhinoPanelToolbar = ({ children }: Children) => (
  <div className="flex shrink-0 items-center gap-px border-b px-1 pb-1 *:min-w-4 *:shrink!">{children}</div>
);

export const RhinoPanelBody = ({ children }: Children) => (
  <div className="min-h-0 flex-1 overflow-y-auto overflow-x-hidden">{children}</div>
);

export function RhinoPanelSection({ title, children }: Children & { readonly title?: string | undefined }) {
  return (
    <section className="flex flex-col gap-0.5 border-b px-2 py-1.5 last:border-b-0">
      {title && <h3 className="pb-0.5 font-medium text-ink-2 text-sm">{title}</h3>}
      {children}
    </section>
  );
}

export const RhinoPanelHint = ({ children }: Children) => (
  <p className="px-2 py-1.5 text-ink-3 text-sm">{children}</p>
);

export interface RhinoPanelRowProps extends Children {
  readonly label: string;
  readonly title?: string | undefined;
}

export function RhinoPanelRow({ label, title, children }: RhinoPanelRowProps) {
  return (
    <div title={title} className="flex min-h-5.5 items-center gap-2 text-sm">
      <span title={label} className="w-26 shrink-0 truncate text-right text-ink-2">
        {label}
      </span>
      <div className="flex min-w-0 flex-1 items-center gap-1.5">{children}</div>
    </div>
  );
}

export interface RhinoButtonProps extends ComponentProps<'button'> {
  readonly active?: boolean;
}

export function RhinoButton({ active, className, ...rest }: RhinoButtonProps) {
  return (
    <button
      type="button"
      aria-pressed={active}
      className={cn(
        'inline-flex h-5.5 shrink-0 items-center justify-center rounded-sm border border-line-strong px-2 text-sm',
        'disabled:opacity-40 enabled:active:bg-pressed enabled:hover:bg-hover',
        active && 'border-accent bg-accent text-on-accent enabled:active:bg-accent enabled:hover:bg-accent',
        className,
      )}
      {...rest}
    />
  );
}

export interface RhinoIconButtonProps extends RhinoButtonProps {
  readonly title: string;
}

export function RhinoIconButton({ title, active, className, disabled, ...rest }: RhinoIconButtonProps) {
  return (
    <Hint content={title} side="bottom">
      <button
        type="button"
        // A disabled button shows no hint, but its title may explain why it is disabled.
        title={disabled ? title : undefined}
        aria-label={title}
        aria-pressed={active}
        disabled={disabled}
        className={cn(
          'inline-flex size-6 shrink-0 items-center justify-center rounded-sm text-ink-2 [&_svg]:size-3.5',
          'disabled:opacity-40 enabled:active:bg-pressed enabled:hover:bg-hover enabled:hover:text-ink',
          active && 'bg-pressed text-ink',
          className,
        )}
        {...rest}
      />
    </Hint>
  );
}

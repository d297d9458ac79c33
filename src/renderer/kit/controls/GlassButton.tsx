import { Slot } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../cn';
import { BusyRing } from '../loading/BusyRing';

const VARIANTS = {
  default:
    'border-line-strong bg-glass text-ink shadow-sm not-disabled:hover:bg-glass-hover not-disabled:active:bg-pressed',
  primary:
    'border-transparent bg-strong text-on-strong shadow-sm not-disabled:hover:bg-strong-hover not-disabled:active:opacity-85',
  ghost:
    'border-transparent text-ink-2 not-disabled:hover:bg-hover not-disabled:hover:text-ink not-disabled:active:bg-pressed',
  destructive:
    'border-transparent bg-danger-fill text-white shadow-sm not-disabled:hover:bg-danger-fill-hover not-disabled:active:opacity-85',
} as const;

const SIZES = {
  xs: 'h-7 gap-1.5 px-2.5 text-sm [&_svg]:size-3.5',
  sm: 'h-8 gap-1.5 px-3 text-[12.5px] [&_svg]:size-4',
  default: 'h-10 gap-2 px-4 text-md [&_svg]:size-4',
  lg: 'h-12 gap-2 rounded-lg px-6 text-lg [&_svg]:size-5',
  icon: 'size-8 [&_svg]:size-4',
} as const;

export interface GlassButtonProps extends ComponentProps<'button'> {
  readonly variant?: keyof typeof VARIANTS;
  readonly size?: keyof typeof SIZES;
  /** Applies the style and attributes to the only child, such as a link. */
  readonly asChild?: boolean;
  /** Disables the button and shows a spinning ring instead of the label. The width doesn't change. */
  readonly busy?: boolean;
  /** Text shown beside the ring. */
  readonly busyLabel?: string;
}

export function GlassButton({
  variant = 'default',
  size = 'default',
  asChild = false,
  busy = false,
  busyLabel,
  className,
  disabled,
  children,
  ...rest
}: GlassButtonProps) {
  const look = cn(
    'relative inline-flex shrink-0 items-center justify-center whitespace-nowrap rounded-md border font-medium',
    'transition-[background-color,color,opacity,box-shadow] [&_svg]:shrink-0',
    'disabled:cursor-not-allowed disabled:shadow-none',
    VARIANTS[variant],
    // A busy button keeps its colour, so that it doesn't look disabled.
    !busy &&
      (variant === 'ghost'
        ? 'disabled:opacity-45'
        : 'disabled:border-transparent disabled:bg-hover disabled:text-ink-3'),
    SIZES[size],
    className,
  );
  if (asChild) {
    return (
      <Slot.Root data-slot="glass-button" className={look} {...rest}>
        {children}
      </Slot.Root>
    );
  }
  return (
    <button
      type="button"
      data-slot="glass-button"
      className={look}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      {...rest}
    >
      {busy ? <BusyLabel label={busyLabel}>{children}</BusyLabel> : children}
    </button>
  );
}

function BusyLabel({ label, children }: { readonly label?: string; readonly children: ReactNode }) {
  if (label) {
    return (
      <>
        <BusyRing />
        {label}
      </>
    );
  }
  return (
    <>
      <span className="inline-flex items-center gap-[inherit] opacity-0">{children}</span>
      <BusyRing className="absolute" />
    </>
  );
}

import type { ComponentProps } from 'react';

/** The one round-off of the message box: send, or stop. */
export function PrimaryIconButton(props: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className="grid size-7 shrink-0 place-items-center rounded-lg bg-strong text-on-strong transition-colors hover:bg-strong-hover disabled:bg-hover disabled:text-ink-3"
      {...props}
    />
  );
}

import type { ComponentProps } from 'react';

/** The main button of the message box, which sends or stops. */
export function PrimaryIconButton(props: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className="grid size-7 shrink-0 place-items-center rounded-lg bg-strong text-on-strong transition-colors hover:bg-strong-hover disabled:bg-hover disabled:text-ink-3"
      {...props}
    />
  );
}

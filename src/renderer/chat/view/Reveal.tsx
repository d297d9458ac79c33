import { Collapsible } from 'radix-ui';
import type { ReactNode } from 'react';

export interface RevealProps {
  readonly open: boolean;
  /** Whether to skip the animation, because the same text appears elsewhere at the same time. */
  readonly isInstant?: boolean;
  readonly children: ReactNode;
}

/** Expands and collapses its content. Content that is open from the start appears without an animation. */
export function Reveal({ open, isInstant = false, children }: RevealProps) {
  return (
    <Collapsible.Root open={open}>
      <Collapsible.Content className={isInstant ? undefined : 'reveal'}>{children}</Collapsible.Content>
    </Collapsible.Root>
  );
}

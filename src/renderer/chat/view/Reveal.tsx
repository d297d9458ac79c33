import { Collapsible } from 'radix-ui';
import type { ReactNode } from 'react';

export interface RevealProps {
  readonly open: boolean;
  readonly children: ReactNode;
}

/** Expands and collapses its content. Content that is open from the start appears without an animation. */
export function Reveal({ open, children }: RevealProps) {
  return (
    <Collapsible.Root open={open}>
      <Collapsible.Content className="reveal">{children}</Collapsible.Content>
    </Collapsible.Root>
  );
}

import { Collapsible } from 'radix-ui';
import type { ReactNode } from 'react';

export interface RevealProps {
  readonly open: boolean;
  readonly children: ReactNode;
}

/** Unfolds what it holds and folds it away again. What is open from the start simply stands there. */
export function Reveal({ open, children }: RevealProps) {
  return (
    <Collapsible.Root open={open}>
      <Collapsible.Content className="reveal">{children}</Collapsible.Content>
    </Collapsible.Root>
  );
}

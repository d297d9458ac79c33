import type { ReactNode } from 'react';
import { cn } from '../../kit/cn';
import { countLabel } from '../../kit/text/text';

export interface MissingPartsProps {
  /** Number of parts that are left out, keyed by what they are called. */
  readonly parts: Readonly<Record<string, number>>;
  /** Another note about the document. */
  readonly children?: ReactNode;
  readonly className?: string;
}

/** Lists the parts of a document that are left out, if there are any. */
export function MissingParts({ parts, children, className }: MissingPartsProps) {
  const missing = Object.entries(parts).filter(([, count]) => count > 0);
  return (
    <p className={cn('shrink-0 px-3 py-1 text-ink-3 text-sm empty:hidden', className)}>
      {children}
      {missing.length > 0 &&
        `Not shown here: ${missing.map(([name, count]) => countLabel(count, name)).join(', ')}`}
    </p>
  );
}

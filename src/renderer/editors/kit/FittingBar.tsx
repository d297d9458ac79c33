import { ChevronsRight } from 'lucide-react';
import { Children, type ComponentProps, useState } from 'react';
import { cn } from '../../kit/cn';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/menus/Popover';
import { FittingRow } from './FittingRow';

export interface FittingBarProps extends ComponentProps<'div'> {
  /** Class name of the list that opens from "»". */
  readonly listClassName?: string;
  /** Whether the list stays open when a button in it is clicked. */
  readonly keepsList?: boolean;
}

/**
 * Toolbar that moves its last parts into a list behind a "»" button if there is not enough space. Each part
 * must be a single element.
 */
export function FittingBar({ children, listClassName, keepsList, ...rest }: FittingBarProps) {
  const [isOpen, setOpen] = useState(false);
  const parts = Children.toArray(children);
  return (
    <FittingRow
      more={(from) => (
        <Popover open={isOpen} onOpenChange={setOpen}>
          <PopoverTrigger
            aria-label="More"
            title="More"
            className="focus-inset flex shrink-0 items-center gap-1 self-stretch px-1.5 text-ink-2 text-sm hover:bg-hover hover:text-ink data-[state=open]:bg-pressed"
          >
            <ChevronsRight aria-hidden="true" className="size-4" />
          </PopoverTrigger>
          <PopoverContent
            align="end"
            className={cn(
              'flex w-auto max-w-[min(640px,calc(100vw-16px))] flex-wrap gap-0.5 p-1',
              listClassName,
            )}
            onClick={({ target }) => {
              if (!keepsList && target instanceof Element && target.closest('button')) setOpen(false);
            }}
          >
            {parts.slice(from)}
          </PopoverContent>
        </Popover>
      )}
      {...rest}
    >
      {parts}
    </FittingRow>
  );
}

import { Tooltip as Base } from 'radix-ui';
import type { ComponentProps, ReactElement, ReactNode } from 'react';
import { cn } from '../cn';

/** Surrounds the whole page, so that moving from one control to the next shows the next tooltip at once. */
export function TooltipProvider({ delayDuration = 500, ...rest }: ComponentProps<typeof Base.Provider>) {
  return <Base.Provider delayDuration={delayDuration} {...rest} />;
}

export const Tooltip = Base.Root;
export const TooltipTrigger = Base.Trigger;

export interface TooltipContentProps extends ComponentProps<typeof Base.Content> {
  readonly hideArrow?: boolean;
  readonly arrowClassName?: string;
}

export function TooltipContent({
  className,
  sideOffset = 6,
  hideArrow = true,
  arrowClassName,
  children,
  ...rest
}: TooltipContentProps) {
  return (
    <Base.Portal>
      <Base.Content
        data-slot="tooltip-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          'pop z-150 w-fit max-w-80 text-balance rounded-sm bg-strong px-2 py-1 text-on-strong text-sm',
          className,
        )}
        {...rest}
      >
        {children}
        {!hideArrow && <Base.Arrow width={10} height={5} className={cn('fill-strong', arrowClassName)} />}
      </Base.Content>
    </Base.Portal>
  );
}

export interface HintProps {
  readonly content: ReactNode;
  readonly side?: 'top' | 'right' | 'bottom' | 'left';
  /** The control that the hint explains. */
  readonly children: ReactElement;
}

/** Adds a simple tooltip to a control. Without content, only the control is rendered. */
export function Hint({ content, side, children }: HintProps) {
  if (!content) return children;
  return (
    <Tooltip disableHoverableContent>
      <TooltipTrigger asChild>{children}</TooltipTrigger>
      <TooltipContent data-hint side={side}>
        {content}
      </TooltipContent>
    </Tooltip>
  );
}

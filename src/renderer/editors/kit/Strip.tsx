import './strip.css';
import type { ComponentProps } from 'react';
import { cn } from '../../kit/cn';

/** A row of controls that scrolls sideways where the editor is narrow, with the wheel as well. */
export function Strip({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      className={cn('side-strip flex items-center overflow-x-auto [scrollbar-width:none]', className)}
      onWheel={({ currentTarget, deltaX, deltaY }) => {
        if (deltaX === 0) currentTarget.scrollLeft += deltaY;
      }}
      {...rest}
    />
  );
}

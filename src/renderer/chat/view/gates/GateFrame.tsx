import { type ComponentProps, type MouseEvent, type ReactNode, useImperativeHandle, useRef } from 'react';
import { cn } from '../../../kit/cn';
import { useStartInView } from './useStartInView';
import { useWasSeen } from './useWasSeen';

export interface GateFrameProps extends ComponentProps<'div'> {
  readonly heading: string;
  /** Result of the request, or what the agent is waiting for. */
  readonly status?: ReactNode;
  readonly done: boolean;
}

/**
 * The card of a request to the user. It stays visible without its colours after it has been answered. Its
 * buttons only work once the user could have read it: a click may be meant for the previous card, or for what
 * was in this place before.
 */
export function GateFrame({ heading, status, done, className, children, ref, ...rest }: GateFrameProps) {
  const card = useRef<HTMLDivElement>(null);
  useImperativeHandle(ref, () => card.current as HTMLDivElement, []);
  useStartInView(card, !done);
  const isUnread = !useWasSeen(card) && !done;
  const ignoreEarlyClick = (event: MouseEvent) => {
    const isOnButton = event.target instanceof Element && event.target.closest('button');
    if (isUnread && isOnButton) event.stopPropagation();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a card.
    <div
      ref={card}
      role="group"
      aria-label={heading}
      data-done={done || undefined}
      data-unread={isUnread || undefined}
      data-user-only
      className={cn(
        'group/frame my-2 scroll-mt-3 rounded-xl border p-3 text-base data-unread:[&_button]:opacity-50',
        done
          ? 'border-line bg-transparent'
          : 'border-accent-ink/50 bg-raised shadow-md ring-3 ring-accent-soft',
        className,
      )}
      onClickCapture={ignoreEarlyClick}
      {...rest}
    >
      <div className="flex flex-wrap items-baseline gap-x-3 gap-y-0.5">
        <h3 className="flex-[1_1_176px] text-pretty font-semibold text-ink group-data-done/frame:font-medium group-data-done/frame:text-ink-2">
          {heading}
        </h3>
        {status && <div className="text-ink-3 text-sm">{status}</div>}
      </div>
      {children}
    </div>
  );
}

/** Shown instead of the button that approves. */
export function GateUnclear() {
  return <p className="mt-1 text-ink-2">Dolva did not say what this is for, so it can’t be approved.</p>;
}

export function GateActions({ children }: { readonly children: ReactNode }) {
  return <div className="mt-3 flex flex-wrap justify-end gap-2">{children}</div>;
}

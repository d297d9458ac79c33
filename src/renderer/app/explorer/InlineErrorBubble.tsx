/** The same function each time, so that it runs once and not whenever the message changes. */
const show = (bubble: HTMLElement | null) => bubble?.showPopover();

/**
 * Says what is wrong with the name that is being typed. It lies in the browser's top layer, since the tree
 * cuts off whatever reaches out of it, and the browser itself keeps it beside the input.
 */
export function InlineErrorBubble({ message }: { readonly message: string }) {
  return (
    <p
      ref={show}
      popover="manual"
      role="alert"
      className="pointer-events-none inset-auto top-[calc(anchor(bottom)+4px)] left-[anchor(left)] m-0 w-[max(200px,anchor-size(width))] rounded-sm border border-danger bg-raised px-2 py-1 text-danger text-sm shadow-md [position-anchor:--inline-name] [position-try-fallbacks:flip-block]"
    >
      {message}
    </p>
  );
}

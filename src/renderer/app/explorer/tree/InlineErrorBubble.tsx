/** Defined outside the component, so that the ref callback only runs on mount and not on every render. */
const show = (bubble: HTMLElement | null) => bubble?.showPopover();

/**
 * Shows the problem with the name that is being typed. The bubble is a popover, because the tree would clip
 * it, and CSS anchors it to the input.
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

import './run.css';

/** Shows a line of text with an animation while work is in progress. */
export function ShimmerText({ children }: { readonly children: string }) {
  return (
    <span className="shimmer-text">
      <span>{children}</span>
      <span aria-hidden="true" className="shimmer-band">
        <span>{children}</span>
      </span>
    </span>
  );
}

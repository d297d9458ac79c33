import './run.css';

/** One line that tells of work under way. */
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

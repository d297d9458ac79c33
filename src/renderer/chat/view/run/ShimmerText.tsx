import './run.css';

/** One line that tells of work under way. */
export function ShimmerText({ children }: { readonly children: string }) {
  return <span className="shimmer-text">{children}</span>;
}

import { TriangleAlert } from 'lucide-react';

export interface StatusProblemProps {
  readonly text: string;
  /** Where there is more to tell than the text. */
  readonly title?: string;
}

/** What the user should know of a document, in its status bar. */
export const StatusProblem = ({ text, title = text }: StatusProblemProps) => (
  <span role="alert" title={title} className="flex min-w-0 max-w-[40%] items-center gap-1 text-danger">
    <TriangleAlert aria-hidden="true" className="size-3 shrink-0" />
    <span className="truncate">{text}</span>
  </span>
);

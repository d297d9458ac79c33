import { TriangleAlert } from 'lucide-react';

export interface StatusProblemProps {
  readonly text: string;
  /** Tooltip, if there is more to say than the text. Defaults to the text. */
  readonly title?: string;
}

/** Problem with a document, shown in its status bar. */
export const StatusProblem = ({ text, title = text }: StatusProblemProps) => (
  <span role="alert" title={title} className="flex min-w-0 max-w-[40%] items-center gap-1 text-danger">
    <TriangleAlert aria-hidden="true" className="size-3 shrink-0" />
    <span className="truncate">{text}</span>
  </span>
);

import { MessageSquareText } from 'lucide-react';
import type { CSSProperties } from 'react';
import { cn } from '../../kit/cn';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/controls/Tooltip';
import { contentLanguage } from '../../kit/text/contentLanguage';

/** Distance in pixels between the marks of comments that are beside each other. */
export const MARK_DISTANCE = 17;

export interface CommentMarkProps {
  readonly author: string;
  readonly text: string;
  readonly className?: string;
  readonly style?: CSSProperties;
}

/** Marks a comment in a document. A tooltip shows its author and text. */
export function CommentMark({ author, text, className, style }: CommentMarkProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span
          role="img"
          aria-label={`Comment${author && ` by ${author}`}: ${text}`}
          // Pages are white in all themes.
          className={cn(
            'absolute inline-grid size-4 select-none place-items-center rounded bg-[#ffd43b] text-[#333]',
            className,
          )}
          style={style}
        >
          <MessageSquareText aria-hidden="true" className="size-3" />
        </span>
      </TooltipTrigger>
      <TooltipContent className="max-h-80 overflow-y-auto whitespace-pre-wrap text-wrap break-words">
        {author && (
          <strong {...contentLanguage} className="block">
            {author}
          </strong>
        )}
        <div {...contentLanguage}>{text}</div>
      </TooltipContent>
    </Tooltip>
  );
}

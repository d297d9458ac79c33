import { ThumbsDown, ThumbsUp } from 'lucide-react';
import { useStore } from 'zustand';
import { FeedbackStore, type RatedResponse, responseKey } from '../../../app/feedback/FeedbackStore';
import { cn } from '../../../kit/cn';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../../kit/menus/Menu';

export interface ResponseRatingProps {
  readonly chatId: string;
  readonly response: RatedResponse;
}

export function ResponseRating({ chatId, response }: ResponseRatingProps) {
  const rating = useStore(FeedbackStore, ({ ratings }) => ratings[responseKey(response)]);
  const { rate } = FeedbackStore.getState();
  const Icon = rating === 'bad' ? ThumbsDown : ThumbsUp;
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger
        aria-label="Rate this response"
        title="Rate this response"
        className={cn(
          'grid h-5 w-6 place-items-center rounded-sm hover:bg-hover hover:text-ink data-[state=open]:text-ink',
          rating && 'text-ink',
        )}
      >
        <Icon className="size-3" />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        side="top"
        align="center"
        sideOffset={6}
        className="w-47.5"
        onCloseAutoFocus={(event) => event.preventDefault()}
      >
        <DropdownMenuItem onSelect={() => rate(chatId, response, 'good')}>
          <ThumbsUp /> Good response
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => rate(chatId, response, 'bad')}>
          <ThumbsDown /> Bad response
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

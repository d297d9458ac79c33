import { ChevronDown } from 'lucide-react';
import { cn } from '../../../kit/cn';
import { Popover, PopoverContent, PopoverTrigger } from '../../../kit/menus/Popover';
import { type RibbonContext, type RibbonItemState, revitRibbonItemState } from '../commands/availability';
import type { RibbonItem, RibbonTab } from '../editorTypes';

export interface RevitRibbonPanelProps {
  readonly group: RibbonTab['groups'][number];
  readonly ctx: RibbonContext;
  /** Whether the group is collapsed to its name, which opens it. */
  readonly folded: boolean;
  pressed(item: RibbonItem): boolean;
  onRun(item: RibbonItem): void;
}

/** A group of commands with its name. */
export function RevitRibbonPanel({ folded, ...rest }: RevitRibbonPanelProps) {
  if (!folded) return <Group {...rest} className="border-line border-r" />;
  return (
    <Popover>
      <PopoverTrigger className="focus-inset flex w-min min-w-16 shrink-0 flex-col items-center justify-center gap-1 border-line border-r px-1.5 text-2xs text-ink-3 hover:bg-hover data-[state=open]:bg-pressed">
        {rest.group.label}
        <ChevronDown aria-hidden="true" className="size-3" />
      </PopoverTrigger>
      <PopoverContent className="w-auto p-1">
        <Group {...rest} />
      </PopoverContent>
    </Popover>
  );
}

type GroupProps = Omit<RevitRibbonPanelProps, 'folded'> & { readonly className?: string };

function Group({ group, ctx, pressed, onRun, className }: GroupProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is meant for forms
    <div
      role="group"
      aria-label={group.label}
      className={cn('flex shrink-0 flex-col px-1 pt-0.5', className)}
    >
      <div className="flex min-h-0 flex-1 gap-0.5">
        {columnsOf(group.items).map((column) => (
          <div key={column[0]?.id} className="flex flex-col">
            {column.map((item) => (
              <RevitRibbonButton
                key={item.id}
                item={item}
                state={revitRibbonItemState(item, ctx)}
                pressed={pressed(item)}
                onRun={onRun}
              />
            ))}
          </div>
        ))}
      </div>
      <span className="h-[18px] text-center text-2xs text-ink-3 leading-[18px]">{group.label}</span>
    </div>
  );
}

const SMALL_IN_COLUMN = 3;

/**
 * Arranges commands in columns. Each large command gets its own column, and up to three small ones share one.
 */
function columnsOf(items: readonly RibbonItem[]): readonly (readonly RibbonItem[])[] {
  const columns: RibbonItem[][] = [];
  for (const item of items) {
    const last = columns.at(-1);
    if (!item.large && last && !last[0]?.large && last.length < SMALL_IN_COLUMN) last.push(item);
    else columns.push([item]);
  }
  return columns;
}

interface RevitRibbonButtonProps {
  readonly item: RibbonItem;
  readonly state: RibbonItemState;
  readonly pressed: boolean;
  onRun(item: RibbonItem): void;
}

function RevitRibbonButton({ item, state, pressed, onRun }: RevitRibbonButtonProps) {
  const { label, icon: Icon, large } = item;
  return (
    <button
      type="button"
      title={state.title}
      aria-pressed={pressed}
      disabled={state.disabled}
      className={cn(
        'focus-inset flex items-center rounded-sm text-ink text-xs not-disabled:hover:bg-hover not-disabled:active:bg-pressed',
        'disabled:text-ink-3 disabled:opacity-55',
        large
          ? 'h-[66px] w-min min-w-[54px] flex-col gap-1 px-0.5 pt-2 text-center text-2xs leading-[13px]'
          : 'h-[22px] min-w-28 gap-1.5 whitespace-nowrap px-1.5',
        pressed && 'bg-pressed',
      )}
      onClick={() => onRun(item)}
    >
      <Icon
        aria-hidden="true"
        strokeWidth={1.6}
        className={cn('shrink-0', large ? 'size-5' : 'size-3.5', state.busy && 'text-warning')}
      />
      <span className={cn(large && 'line-clamp-2')}>{label}</span>
    </button>
  );
}

import { useEffect, useMemo, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { cn } from '../../../kit/cn';
import { useRevit, useRevitStore, useRevitTools } from '../editorContext';
import type { PlacementValue, RevitToolDialogProps } from '../editorTypes';
import { activeRevitView, revitPlanForView } from '../store/readers';
import { scanUntagged, tagAllKey, type UntaggedCount } from '../tools/annotations/taggable';
import type { PlacementValueName } from '../tools/placement/defaults';
import { ToolCard, ToolCardFooter } from './ToolCard';

/** Dialog for selecting the categories that Tag All Not Tagged tags in the active view. */
export function RevitTagAllDialog({ values, set: setValues }: RevitToolDialogProps<'tagAll'>) {
  const tools = useRevitTools();
  const list = useRef<HTMLFieldSetElement>(null);
  const rows = useUntagged();
  const warning = useRevit(({ toolUi }) => toolUi?.warning);
  const set = (key: PlacementValueName<'tagAll'>, value: PlacementValue) =>
    setValues({ [key]: value, problem: null });

  // The plan needs no input while the dialog is open, so the focus moves to the first category.
  useEffect(() => list.current?.querySelector<HTMLElement>('input:enabled')?.focus(), []);

  return (
    <ToolCard title="Tag All Not Tagged">
      <div className="grid w-72 gap-2 px-3 py-2">
        <fieldset ref={list} className="min-w-0">
          <legend className="mb-1 text-ink-3">Categories in this view (untagged / all):</legend>
          <div className="max-h-56 overflow-y-auto">
            {rows.length === 0 && <p className="text-ink-3">Nothing in this view can be tagged.</p>}
            {rows.map((row) => (
              <CategoryRow
                key={row.builtin}
                row={row}
                isTicked={values[tagAllKey(row.builtin)] === true}
                onTick={(isTicked) => set(tagAllKey(row.builtin), isTicked)}
              />
            ))}
          </div>
        </fieldset>
        <div className="flex items-center justify-between gap-3">
          <label className="flex items-center gap-1.5">
            <input
              type="checkbox"
              className="size-3.5 accent-accent"
              checked={values.leader === true}
              onChange={({ target }) => set('leader', target.checked)}
            />
            Leader
          </label>
          <label className="flex items-center gap-1.5">
            Orientation
            <select
              className="field h-7 pl-1 text-sm"
              value={values.orientation === 'vertical' ? 'vertical' : 'horizontal'}
              onChange={({ target }) => set('orientation', target.value)}
              onKeyDown={({ key }) => key === 'Escape' && tools.stop('exit')}
            >
              <option value="horizontal">Horizontal</option>
              <option value="vertical">Vertical</option>
            </select>
          </label>
        </div>
        {warning && (
          <p role="alert" className="text-danger">
            {warning}
          </p>
        )}
      </div>
      <ToolCardFooter>Revit uses each category’s loaded tag; one undo entry.</ToolCardFooter>
    </ToolCard>
  );
}

/** Counts untagged elements, and updates the counts when the view changes. */
function useUntagged(): readonly UntaggedCount[] {
  const store = useRevitStore();
  const shown = useRevit(
    useShallow((state) => ({
      plan: revitPlanForView(state),
      story: activeRevitView(state)?.story ?? null,
      details: state.details,
      categories: state.categories,
    })),
  );
  return useMemo(() => (shown.story === null ? [] : scanUntagged({ store }, shown.story)), [store, shown]);
}

interface RowProps {
  readonly row: UntaggedCount;
  readonly isTicked: boolean;
  onTick(isTicked: boolean): void;
}

function CategoryRow({ row: { name, untagged, total }, isTicked, onTick }: RowProps) {
  const isDone = untagged === 0;
  return (
    <label className={cn('flex items-center gap-1.5 py-0.5 pr-1', isDone && 'opacity-50')}>
      <input
        type="checkbox"
        className="size-3.5 shrink-0 accent-accent"
        checked={isTicked}
        disabled={isDone}
        onChange={({ target }) => onTick(target.checked)}
      />
      <span className="min-w-0 flex-1 truncate">{name}</span>
      <span className="text-ink-3 tabular-nums">
        {untagged} / {total}
      </span>
    </label>
  );
}

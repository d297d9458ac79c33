import { Check, ChevronDown } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { cn } from '../../../../kit/cn';
import { SearchField } from '../../../../kit/controls/SearchField';
import { BusyRing } from '../../../../kit/loading/BusyRing';
import { Popover, PopoverContent, PopoverTrigger } from '../../../../kit/menus/Popover';
import { missingResponseText, useResponse } from '../../../kit/useResponse';
import { useRevit, useRevitEdits } from '../../editorContext';
import type { RevitTypeRecord } from '../../editorTypes';
import { isTypeOffered } from '../../store/placeableType';
import { needsFace, typeFamilies } from './typeChoices';

export interface RevitTypeSelectorProps {
  /** Categories whose types are offered. */
  readonly categories: readonly string[];
  readonly categoryLabel: string | null;
  readonly family: string;
  readonly type: string;
  readonly currentTypeId: number | null;
  readonly readOnly?: boolean;
  readonly disabledReason?: string | null;
  readonly mode?: 'selection' | 'placement';
  readonly onPick: (type: RevitTypeRecord) => void;
}

/** Shows the type of the selected or new elements, and lets the user choose another one. */
export function RevitTypeSelector(props: RevitTypeSelectorProps) {
  const { categories, family, type, readOnly = false, disabledReason, mode, onPick } = props;
  const [isOpen, setOpen] = useState(false);
  const isEnabled = !readOnly && categories.length > 0 && !disabledReason;
  // Otherwise the list would reopen by itself when the selector is enabled again.
  if (isOpen && !isEnabled) setOpen(false);
  return (
    <Popover open={isOpen && isEnabled} onOpenChange={setOpen}>
      <PopoverTrigger
        aria-label={`Type: ${[family, type].filter(Boolean).join(', ')}`}
        title={hintOf(props)}
        disabled={!isEnabled}
        className="focus-inset flex h-11 w-full shrink-0 items-center gap-2 border-line border-b px-2 text-left not-disabled:hover:bg-hover"
      >
        <span className="shrink-0 rounded-sm bg-sunken px-1.5 py-1 font-semibold text-[10px] text-ink-3">
          {readOnly ? 'VIEW' : mode === 'placement' ? 'NEW' : 'TYPE'}
        </span>
        <span className="min-w-0 flex-1 leading-4">
          <span className="block truncate text-ink-2">{family}</span>
          <span className="block min-h-4 truncate font-semibold">{type}</span>
        </span>
        <ChevronDown
          aria-hidden="true"
          className={cn('size-3.5 shrink-0 text-ink-3', !isEnabled && 'invisible')}
        />
      </PopoverTrigger>
      <PopoverContent align="start" className="flex max-h-80 w-72 flex-col overflow-hidden p-0 text-xs">
        <TypeList
          {...props}
          onPick={(picked) => {
            setOpen(false);
            onPick(picked);
          }}
        />
      </PopoverContent>
    </Popover>
  );
}

function hintOf({ categories, categoryLabel, readOnly, disabledReason, mode }: RevitTypeSelectorProps) {
  if (readOnly) return 'Type selector';
  if (disabledReason) return disabledReason;
  if (mode === 'placement') return `The type of the ${categoryLabel ?? 'element'} to place`;
  return categories.length > 0
    ? `Change the type of the selected ${categoryLabel ?? 'elements'}`
    : 'Select elements of one category to change their type';
}

function TypeList({ categories, categoryLabel, currentTypeId, mode, onPick }: RevitTypeSelectorProps) {
  const edits = useRevitEdits();
  const [search, setSearch] = useState('');
  const isPlacement = mode === 'placement';
  const wanted = categories.join();

  const readTypes = () => {
    const keys = wanted.split(',');
    const [only = ''] = keys;
    return keys.length > 1 ? edits.loadPlaceableTypes(keys) : edits.loadTypes(only);
  };
  const version = useRevit((state) => state.listsVersion);
  const { value: types, isMissing } = useResponse(wanted, readTypes, version);

  const offered = (types ?? []).filter(
    ({ category }) => !isPlacement || isTypeOffered(category?.builtin, categories),
  );
  const families = typeFamilies(offered, search, isPlacement && categories.length > 1);
  const note =
    isPlacement && offered.length === 0
      ? 'No family of this category is loaded. Load one in Revit (Insert › Load Family), then Refresh.'
      : 'No type matches';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the key events come from the controls inside
    <div className="contents" onKeyDown={walk}>
      <div className="relative shrink-0 p-2">
        <SearchField
          value={search}
          placeholder={`Search ${categoryLabel ?? 'types'}…`}
          onChange={setSearch}
        />
        {types === null && !isMissing && <BusyRing className="absolute top-1/2 right-4 -mt-1.75 size-3.5" />}
      </div>
      <div className="min-h-0 overflow-y-auto pb-1">
        {isMissing && (
          <p role="alert" className="px-3 py-1 text-danger">
            {missingResponseText('Revit')}
          </p>
        )}
        {types !== null && families.length === 0 && <p className="px-3 py-1 text-ink-3">{note}</p>}
        {families.map(({ label, types: members }) => (
          <section key={label} aria-label={label}>
            <h4 className="truncate px-3 pt-1.5 pb-0.5 font-medium text-ink-3">{label}</h4>
            {members.map((type) => {
              const isOff = isPlacement && needsFace(type);
              return (
                <button
                  key={type.id}
                  type="button"
                  disabled={isOff}
                  aria-pressed={type.id === currentTypeId}
                  title={isOff ? 'Needs a face host: ask Dolva in the chat to place it' : undefined}
                  className="focus-inset flex min-h-6 w-full items-center gap-1.5 px-3 text-left not-disabled:hover:bg-hover disabled:text-ink-3"
                  onClick={() => onPick(type)}
                >
                  <Check
                    aria-hidden="true"
                    className={cn(
                      'size-3 shrink-0 text-accent-ink',
                      type.id !== currentTypeId && 'invisible',
                    )}
                  />
                  <span className="min-w-0 flex-1 truncate">{type.name}</span>
                  {isOff && <span className="shrink-0">needs a face host: ask Dolva</span>}
                </button>
              );
            })}
          </section>
        ))}
      </div>
    </div>
  );
}

/**
 * Moves the focus between the search field and the types with the arrow keys. Enter in the search field
 * selects the first type.
 */
function walk(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget: list, target, key } = event;
  if (!(target instanceof HTMLElement)) return;
  const stops = [...list.querySelectorAll<HTMLElement>('input, section button:not(:disabled)')];
  const at = stops.indexOf(target);
  const goal = { ArrowDown: at + 1, ArrowUp: at - 1 }[key];
  const isSearch = at === 0;
  if (goal !== undefined) stops[goal]?.focus();
  else if (key === 'Enter' && isSearch && !event.nativeEvent.isComposing) stops[1]?.click();
  else return;
  event.preventDefault();
}

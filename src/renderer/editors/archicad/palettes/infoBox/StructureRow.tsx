import { useState } from 'react';
import { foldedText } from '../../../../../shared/foldedText';
import { cn } from '../../../../kit/cn';
import { SearchField } from '../../../../kit/controls/SearchField';
import { Popover, PopoverContent, PopoverTrigger } from '../../../../kit/menus/Popover';
import { ChevronDownIcon } from '../../chrome/icons/controls';
import type { EditorIcon } from '../../chrome/icons/drawIcon';
import { STRUCTURE_PREFIX } from '../../fields/choices';
import { InfoCell, InfoGroup } from './kit';
import type { RowProps } from './rows';
import { SettingControl } from './SettingControl';
import type { InfoSubject, ShownSetting } from './settings';

export interface StructureRowProps extends RowProps {
  readonly icon: EditorIcon;
}

/** Row with the type of structure, and with the structure itself. */
export function StructureRow({ subject: { settings, plan }, icon }: StructureRowProps) {
  const type = settings.get('structureType');
  const structure = settings.get('structureId');
  if (!type || !structure) return null;
  // Materials get a searchable list, because there are many of them and users know them by their IDs.
  const isMaterial = type.value === 'Basic' && structure.blocked === null;
  return (
    <InfoGroup title="Structure">
      <InfoCell row="cells" w={44}>
        <SettingControl setting={type} icon={icon} iconOnly />
      </InfoCell>
      <InfoCell row="cells" x={51} w={129}>
        {isMaterial ? (
          <MaterialPicker setting={structure} plan={plan} />
        ) : (
          <SettingControl setting={structure} />
        )}
      </InfoCell>
    </InfoGroup>
  );
}

interface MaterialPickerProps {
  readonly setting: ShownSetting;
  readonly plan: InfoSubject['plan'];
}

function MaterialPicker({ setting, plan }: MaterialPickerProps) {
  const [isOpen, setIsOpen] = useState(false);
  const { value, options, placeholder, label } = setting;
  const shown = options.find((option) => option.value === value)?.label ?? placeholder;
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        aria-label={`${label}: ${shown}`}
        title={shown}
        className="field relative size-full truncate rounded-[5px] pr-4 pl-1.5 text-left text-sm"
      >
        {shown}
        <ChevronDownIcon className="absolute top-1/2 right-1 -translate-y-1/2" />
      </PopoverTrigger>
      <PopoverContent
        align="start"
        aria-label="Building Materials"
        className="ac-chrome flex max-h-[340px] w-[300px] flex-col overflow-hidden p-0 text-sm"
      >
        <MaterialList
          {...{ setting, plan }}
          onPick={(material) => {
            setIsOpen(false);
            void setting.commit(material);
          }}
        />
      </PopoverContent>
    </Popover>
  );
}

function MaterialList({ setting, plan, onPick }: MaterialPickerProps & { onPick(value: string): void }) {
  const [query, setQuery] = useState('');
  const ids = new Map(plan.materials.map(({ guid, id }) => [`${STRUCTURE_PREFIX.Basic}:${guid}`, id ?? '']));
  const searchText = foldedText(query.trim());
  const found = setting.options.filter(({ value, label }) =>
    foldedText(`${label}\n${ids.get(value) ?? ''}`).includes(searchText),
  );
  const [first] = found;
  return (
    <>
      <form
        className="p-2"
        onSubmit={(event) => {
          event.preventDefault();
          if (first) onPick(first.value);
        }}
      >
        <SearchField
          value={query}
          placeholder="Search"
          label="Search building materials"
          onChange={setQuery}
        />
      </form>
      <div className="flex h-[21px] shrink-0 items-center border-(--ac-separator) border-y bg-(--ac-band) px-2.5 text-(--ac-text-2) text-xs">
        <span className="flex-1">Name</span>
        <span className="w-20">ID</span>
      </div>
      <ul className="min-h-0 flex-1 overflow-y-auto p-1">
        {found.map(({ value, label }) => (
          <li key={value}>
            <button
              type="button"
              aria-pressed={value === setting.value}
              className={cn(
                'focus-inset flex h-6 w-full items-center rounded-[5px] px-1.5 text-left hover:bg-(--ac-hover)',
                value === setting.value && 'bg-(--ac-selected) hover:bg-(--ac-selected)',
              )}
              onClick={() => onPick(value)}
            >
              <span className="min-w-0 flex-1 truncate">{label}</span>
              <span className="w-20 shrink-0 truncate text-(--ac-text-3)">{ids.get(value)}</span>
            </button>
          </li>
        ))}
        {found.length === 0 && <li className="px-1.5 py-1 text-(--ac-text-3)">No material matches.</li>}
      </ul>
    </>
  );
}

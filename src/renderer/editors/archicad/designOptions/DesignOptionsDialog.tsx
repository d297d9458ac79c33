import { type ReactNode, useEffect, useRef } from 'react';
import { toast } from 'sonner';
import type {
  DesignOption,
  DesignOptionCombination,
} from '../../../../shared/cad/archicad/answers/designOptions';
import { cn } from '../../../kit/cn';
import { GlassInput } from '../../../kit/controls/Field';
import { countLabel } from '../../../kit/text/text';
import { CornerDialog } from '../chrome/CornerDialog';
import { CloseFooter, DialogButton } from '../chrome/dialogKit';
import { PlusIcon } from '../chrome/icons/controls';
import { EntryList } from '../dialogs/kit/EntryList';
import { useListEdits, useManagedList, useWorkingCopy, type WorkingCopy } from '../dialogs/kit/managed';
import { ReadState, useDiscardQuestion } from '../dialogs/kit/ProjectDialog';
import type { ProjectEdit } from '../dialogs/kit/useProjectEdits';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { PanelProps } from '../editorTypes';
import { SelectField } from '../fields/fields';
import {
  addCombination,
  addOption,
  addSet,
  type DesignOptionItem,
  type DesignOptionsData,
  deleteItem,
  knownNames,
  moveElements,
  type NameAndCode,
  optionsOf,
  readDesignOptions,
  renameItem,
  setOf,
  showOption,
} from './designOptions';

/**
 * Panel for design options, which are variants of parts of the project, and for the combinations that show
 * them.
 */
export function DesignOptionsDialog({ command }: PanelProps) {
  const { store } = useArchicad();
  const { data, isMissing, isBusy, send } = useDesignOptions();
  const items: readonly DesignOptionItem[] = data
    ? [...data.sets, ...data.options, ...data.combinations]
    : [];
  const copy = useWorkingCopy(items, knownNames);
  const confirmDiscard = useDiscardQuestion(copy.change !== null && !isBusy);
  const select = (guid: string) => guid !== copy.entry?.guid && confirmDiscard(() => copy.select(guid));
  const close = () =>
    confirmDiscard(() => {
      copy.select(null);
      store.getState().closePanel(command);
    });
  return (
    <CornerDialog
      command={command}
      title="Design Options"
      className="w-[396px] min-[1500px]:w-[760px]"
      onClose={close}
    >
      <div className="flex min-h-0 flex-col gap-2.5 overflow-y-auto p-3">
        <p className="text-(--ac-text-2)">
          Option sets with their options, and the combinations that show one option of each set.
        </p>
        {(isMissing || !data) && (
          <ReadState
            isMissing={isMissing}
            missingText="Archicad did not answer: open the project in Archicad."
          />
        )}
        {data && (
          <div
            aria-busy={isBusy}
            className={cn(
              'grid grid-cols-2 gap-3 min-[1500px]:h-[320px] min-[1500px]:grid-cols-3',
              isBusy && 'cursor-progress opacity-70',
            )}
          >
            <Columns data={data} copy={copy} onSelect={select} send={send} />
          </div>
        )}
      </div>
      <CloseFooter onClose={close} />
    </CornerDialog>
  );
}

type Send = (edit: ProjectEdit) => void;

/** Reads the design options, and reads them again after each change, undo and redo. */
function useDesignOptions() {
  const { src } = useArchicad();
  const list = useManagedList(src, () => readDesignOptions(src));
  const { value: data, isMissing, readAgain } = list;
  const undo = useArchicadSelector((state) => state.undo);
  const readWith = useRef(undo);
  useEffect(() => {
    if (readWith.current === undo) return;
    readWith.current = undo;
    readAgain();
  });
  const { isBusy, send } = useListEdits(list);
  return {
    data,
    isMissing,
    isBusy,
    send(edit: ProjectEdit): void {
      // Without newer data, the next edit could use the same name again.
      if (isBusy) toast.message('Archicad is still updating its design options. Try again in a moment.');
      else send(edit);
    },
  };
}

interface ItemProps<Item> {
  readonly item: Item;
  readonly send: Send;
}

interface ColumnsProps {
  readonly data: DesignOptionsData;
  readonly copy: WorkingCopy<DesignOptionItem, keyof NameAndCode>;
  onSelect(guid: string): void;
  readonly send: Send;
}

function Columns({ data, copy, onSelect, send }: ColumnsProps) {
  const item = copy.entry ?? undefined;
  const choice = { selected: item?.guid ?? null, onSelect };
  const set = setOf(data, item);
  return (
    <>
      <ItemList
        title="Sets and options"
        empty="No option sets yet."
        items={data.sets.flatMap((listed) => [listed, ...optionsOf(data, listed)])}
        {...choice}
      >
        <AddButton label="Set" onClick={() => send(addSet(data))} />
        <AddButton label="Option" disabled={!set} onClick={() => set && send(addOption(data, set))} />
        <DeleteButton item={set && item} send={send} />
      </ItemList>
      <ItemList title="Combinations" empty="No combinations yet." items={data.combinations} {...choice}>
        <AddButton label="Combination" onClick={() => send(addCombination(data))} />
        <DeleteButton item={item?.kind === 'combination' ? item : undefined} send={send} />
      </ItemList>
      <div className="col-span-2 flex min-w-0 flex-col gap-2 overflow-y-auto min-[1500px]:col-span-1">
        {item ? (
          <>
            <Names key={item.guid} {...{ copy, item, send }} />
            {item.kind === 'combination' && <ShownOptions item={item} data={data} send={send} />}
            {item.kind === 'option' && <Elements option={item} />}
          </>
        ) : (
          <p className="text-(--ac-text-2)">Select a set, an option or a combination.</p>
        )}
      </div>
    </>
  );
}

interface ItemListProps {
  readonly title: string;
  readonly empty: string;
  readonly items: readonly DesignOptionItem[];
  readonly selected: string | null;
  onSelect(guid: string): void;
  /** Buttons below the list. */
  readonly children: ReactNode;
}

function ItemList({ title, empty, items, selected, onSelect, children }: ItemListProps) {
  return (
    <section className="flex h-[212px] min-w-0 flex-col gap-1.5 min-[1500px]:h-auto">
      <h3 className="font-medium">{title}</h3>
      <EntryList
        label={title}
        selected={selected}
        onSelect={onSelect}
        rows={items.map((item) => ({
          id: item.guid,
          name: item.kind === 'option' ? optionText(item) : item.name,
          depth: item.kind === 'option' ? 1 : 0,
          content: (
            <span className={cn('truncate', item.kind === 'set' && 'font-semibold')}>
              {item.kind === 'option' ? optionText(item) : item.name}
            </span>
          ),
        }))}
      >
        <p className="px-1.5 text-(--ac-text-3)">{empty}</p>
      </EntryList>
      <div className="flex gap-1">{children}</div>
    </section>
  );
}

const optionText = ({ code, name }: DesignOption): string => [code, name].filter(Boolean).join(' ');

interface AddButtonProps {
  readonly label: string;
  readonly disabled?: boolean;
  onClick(): void;
}

const AddButton = ({ label, ...rest }: AddButtonProps) => (
  <DialogButton {...rest} className="min-w-0 gap-0.5 pr-2 pl-1">
    <PlusIcon /> {label}
  </DialogButton>
);

const DeleteButton = ({ item, send }: ItemProps<DesignOptionItem | undefined>) => (
  <DialogButton className="min-w-0 px-2" disabled={!item} onClick={() => item && send(deleteItem(item))}>
    Delete
  </DialogButton>
);

function Names({ copy, item, send }: ItemProps<DesignOptionItem> & Pick<ColumnsProps, 'copy'>) {
  const { texts, change, type } = copy;
  const canApply = change !== null && texts?.name.trim() !== '';
  const field = (label: string, key: keyof NameAndCode, className: string) => (
    <span className={cn('flex items-center gap-2', className)}>
      <span aria-hidden="true">{label}</span>
      <GlassInput
        aria-label={label}
        autoComplete="off"
        spellCheck={false}
        className="h-[22px] min-w-12 flex-1 rounded-[5px] px-1.5 text-sm"
        value={texts?.[key] ?? ''}
        onChange={({ target }) => type(key, target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || !change) return;
          // Escape resets the typed text and does not close the dialog yet.
          event.preventDefault();
          copy.select(item.guid);
        }}
      />
    </span>
  );
  return (
    <form
      className="flex flex-wrap items-center gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        if (texts && canApply) send(renameItem(item, texts));
      }}
    >
      {field('Name', 'name', 'min-w-[180px] flex-1')}
      {item.kind === 'option' && field('ID', 'code', 'w-[72px]')}
      <DialogButton
        primary
        className="min-w-0"
        disabled={!canApply}
        onClick={({ currentTarget }) => currentTarget.form?.requestSubmit()}
      >
        Apply
      </DialogButton>
      {/* Without a submit button, Enter does nothing in a form with two fields. */}
      <button type="submit" hidden />
    </form>
  );
}

function ShownOptions({
  item,
  data,
  send,
}: ItemProps<DesignOptionCombination> & { readonly data: DesignOptionsData }) {
  return (
    <section aria-label="Shown in this combination" className="flex flex-col gap-1.5">
      <h3 className="text-(--ac-text-2)">Shown in this combination</h3>
      {data.sets.map((set) => {
        const options = optionsOf(data, set);
        const shown = options.find(({ guid }) => item.active.includes(guid));
        return (
          <div key={set.guid} className="flex items-center gap-2">
            <span aria-hidden="true" title={set.name} className="min-w-0 flex-1 truncate">
              {set.name}
            </span>
            <SelectField
              aria-label={set.name}
              width={160}
              value={shown?.guid ?? ''}
              emptyLabel="(none)"
              options={options.map((option) => ({ value: option.guid, label: optionText(option) }))}
              onCommit={(option) => {
                send(showOption(item, options, option));
                return true;
              }}
            />
          </div>
        );
      })}
    </section>
  );
}

function Elements({ option }: { readonly option: DesignOption }) {
  const { edits } = useArchicad();
  const selected = useArchicadSelector((state) => state.selected);
  const move = (to: DesignOption | null) => ({
    disabled: selected.length === 0,
    className: 'px-2',
    onClick() {
      // The lists stay the same, so the next click needn't wait for them.
      const { ops, label } = moveElements(selected, to);
      void edits.runEdit({ op: 'batch', specs: ops, label });
    },
  });
  return (
    <section className="flex flex-col gap-1.5">
      <h3 className="text-(--ac-text-2)">
        The selection in the plan ({countLabel(selected.length, 'element')})
      </h3>
      <div className="flex flex-wrap gap-1.5">
        <DialogButton {...move(option)}>Move into this option</DialogButton>
        <DialogButton {...move(null)}>Back to the main model</DialogButton>
      </div>
    </section>
  );
}

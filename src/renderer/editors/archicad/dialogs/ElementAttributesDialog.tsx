import { Tabs } from 'radix-ui';
import { useState } from 'react';
import { isRecord } from '../../../../shared/isRecord';
import { textOr } from '../../../../shared/read';
import { useResponse } from '../../kit/useResponse';
import { DialogTabList } from '../chrome/dialogKit';
import { useArchicad } from '../editorContext';
import type { ArchicadOutcome } from '../editorTypes';
import { ColourField, SelectField } from '../fields/fields';
import {
  type AttributeChanges,
  type AttributeList,
  attributeEdit,
  attributeEdits,
  changedAttributes,
  changesLeft,
  NO_CHANGES,
} from './attributeChanges';
import {
  type AttributeField,
  type AttributeTab,
  type AttributeType,
  attributeColourFromHex,
  attributeColourHex,
  attributeDialogTabs,
  readAttributes,
} from './elementAttributes';
import { CopyDialog } from './kit/CopyDialog';
import { AddDeleteButtons, EntryList, ListAndPane } from './kit/EntryList';
import { AmountField, FieldRow, TextRow } from './kit/formFields';
import { ReadState } from './kit/ProjectDialog';
import { useEntered } from './kit/useEntered';

type Fields = Readonly<Record<string, unknown>>;

/** Creates the Element Attributes dialog that opens at the given type. */
export const attributesDialog = (firstType: AttributeType) => () => (
  <ElementAttributes firstType={firstType} />
);

const QUESTION =
  "Elements using a deleted attribute switch to another one. Dolva cannot undo this; Archicad's own Undo can.";

/** Dialog for all types of attributes. The changes of all tabs are sent as one step. */
function ElementAttributes({ firstType }: { readonly firstType: AttributeType }) {
  const { src, store } = useArchicad();
  const [type, setType] = useState<string>(firstType);
  const [lists, setLists] = useState<ReadonlyMap<string, AttributeList>>(new Map());
  const [changes, setChanges] = useEntered<Readonly<Record<string, AttributeChanges>>>('attributes', {});
  const tab = attributeDialogTabs.find((each) => each.type === type);
  const read = async (tabs: readonly AttributeTab[]) => {
    const found = await Promise.all(tabs.map((each) => readAttributes(src, each)));
    return new Map(tabs.flatMap((each, at) => (found[at] ? [[each.type, found[at]] as const] : [])));
  };
  // Types that the user has changed must be read as well when the tab is shown again.
  const unreadTabs = attributeDialogTabs.filter(
    (each) => (each === tab || each.type in changes) && !lists.has(each.type),
  );
  const { value: answer, isMissing } = useResponse(
    `${src} ${unreadTabs.map((each) => each.type)}`,
    async () => {
      const found = await read(unreadTabs);
      return found.size < unreadTabs.length ? null : found;
    },
  );
  // The first data that was read is kept, because changes are compared with it.
  if (answer && [...answer.keys()].some((each) => !lists.has(each))) setLists(new Map([...answer, ...lists]));

  /**
   * Reads all lists again after an edit that was not completed. The user's remaining changes stay and can be
   * sent again.
   */
  async function keepRest(outcome: ArchicadOutcome): Promise<void> {
    // If the whole edit was refused, no attribute was created.
    const refused = outcome.status === 'partly' ? outcome.refused : [];
    const now = new Map([
      ...lists,
      ...(await read(attributeDialogTabs.filter((each) => lists.has(each.type)))),
    ]);
    const left = Object.fromEntries(
      Object.entries(changes).map(([of, ofType]) => [
        of,
        outcome.status === 'refused' ? ofType : changesLeft(now.get(of) ?? new Map(), ofType, refused),
      ]),
    );
    setLists(now);
    setChanges(left);
    if (attributeEdit(now, left).ops.length === 0) store.getState().closeDialog();
  }

  const { ops, deletedNames } = attributeEdit(lists, changes);
  const [deleted, ...more] = deletedNames;
  const noun = more.length > 0 ? `${deletedNames.length} attributes` : deleted;
  const edit = {
    ops,
    label: 'Change the element attributes',
    ...(deleted !== undefined && { question: { title: `Delete ${noun}?`, description: QUESTION } }),
  };
  return (
    <CopyDialog
      title="Element Attributes"
      note="A new name renames the attribute; elements using it keep it."
      className="sm:max-w-[720px]"
      edit={ops.length > 0 ? edit : null}
      onLeft={(outcome) => void keepRest(outcome)}
    >
      <Tabs.Root value={type} onValueChange={setType}>
        <DialogTabList
          className="pt-2"
          tabs={attributeDialogTabs.map((each) => ({ id: each.type, label: each.label }))}
        />
        {tab && (
          <Tabs.Content value={type} tabIndex={-1} className="outline-none">
            <Attributes
              key={type}
              tab={tab}
              list={lists.get(type) ?? null}
              isMissing={isMissing}
              changes={changes[type] ?? NO_CHANGES}
              onChange={(changed) => setChanges({ ...changes, [type]: changed })}
            />
          </Tabs.Content>
        )}
      </Tabs.Root>
    </CopyDialog>
  );
}

interface AttributesProps {
  readonly tab: AttributeTab;
  /** Null until the list has been read. */
  readonly list: AttributeList | null;
  readonly isMissing: boolean;
  readonly changes: AttributeChanges;
  onChange(changes: AttributeChanges): void;
}

function Attributes({ tab, list, isMissing, changes, onChange }: AttributesProps) {
  const { label, fields, newItem } = tab;
  const [selected, setSelected] = useState<string | null>(null);
  const shown = list && changedAttributes(list, changes);
  const data = selected === null ? undefined : shown?.get(selected);

  function add(): void {
    if (!list || !newItem) return;
    const key = `new:${crypto.randomUUID()}`;
    onChange(attributeEdits.add(changes, key, newItem, list));
    setSelected(key);
  }
  function remove(): void {
    if (selected === null) return;
    onChange(attributeEdits.delete(changes, selected));
    setSelected(null);
  }

  return (
    <ListAndPane
      className="h-[300px]"
      listWidth={240}
      list={
        <>
          <EntryList
            label={label}
            rows={[...(shown ?? [])].map(([id, entry]) => ({
              id,
              name: textOr(entry.name, ''),
              content: <EntryName data={entry} isNew={id in changes.added} />,
            }))}
            selected={selected}
            onSelect={setSelected}
          >
            {shown ? (
              <p className="p-2 text-(--ac-text-2)">None in this project.</p>
            ) : (
              <ReadState isMissing={isMissing} />
            )}
          </EntryList>
          {newItem && (
            <AddDeleteButtons
              addLabel="New"
              disabled={!list}
              canDelete={data !== undefined}
              onAdd={add}
              onDelete={remove}
            />
          )}
        </>
      }
    >
      {data && selected !== null && newItem ? (
        <div key={selected} className="grid grid-cols-[120px_1fr] items-center gap-x-3 gap-y-1.5">
          {fields.map((field) => (
            <FieldEditor
              key={field.key}
              field={field}
              isFirst={field.key === 'name' && selected in changes.added}
              value={data[field.key]}
              onChange={(value) => onChange(attributeEdits.set(changes, selected, { [field.key]: value }))}
            />
          ))}
        </div>
      ) : (
        <p className="text-(--ac-text-2)">
          {newItem
            ? 'Select one to change it, or add a new one.'
            : `${label} are listed only here: Archicad's Attribute Manager edits them.`}
        </p>
      )}
    </ListAndPane>
  );
}

function EntryName({ data, isNew }: { readonly data: Fields; readonly isNew: boolean }) {
  const colour = data.color ?? data.surfaceColor;
  return (
    <>
      {isRecord(colour) && (
        <span
          className="size-3 shrink-0 rounded-[3px] border border-(--ac-edge)"
          style={{ background: attributeColourHex(colour) }}
        />
      )}
      <span className="min-w-0 flex-1 truncate">{textOr(data.name, '')}</span>
      {isNew && <span className="text-(--ac-text-3) text-xs">new</span>}
    </>
  );
}

interface FieldEditorProps {
  readonly field: AttributeField;
  readonly isFirst: boolean;
  readonly value: unknown;
  onChange(value: unknown): void;
}

function FieldEditor({ field, isFirst, value, onChange }: FieldEditorProps) {
  const { label, kind, choices = [], max = Number.POSITIVE_INFINITY } = field;
  const commit = (chosen: unknown) => {
    onChange(chosen);
    return true;
  };
  switch (kind) {
    case 'text':
      return <TextRow label={label} isFirst={isFirst} value={textOr(value, '')} onType={onChange} />;
    case 'number':
      return (
        <FieldRow label={label}>
          <AmountField
            label={label}
            className="w-[110px]"
            value={typeof value === 'number' ? value : 0}
            take={(typed) => Math.min(max, Math.max(0, typed))}
            onType={onChange}
          />
        </FieldRow>
      );
    case 'choice':
      return (
        <FieldRow label={label}>
          <SelectField
            aria-label={label}
            value={textOr(value, '') || null}
            placeholder="—"
            options={choices.map((choice) => ({ value: choice, label: choice }))}
            onCommit={commit}
          />
        </FieldRow>
      );
    case 'colour':
      return (
        <FieldRow label={label}>
          <ColourField
            aria-label={label}
            value={attributeColourHex(isRecord(value) ? value : {})}
            onCommit={(hex) => commit(attributeColourFromHex(hex))}
          />
        </FieldRow>
      );
  }
}

import { useMemo } from 'react';
import {
  type ClassificationItem,
  classificationSystemsIn,
} from '../../../../shared/cad/archicad/answers/classifications';
import { isAccepted } from '../../kit/edits/outcome';
import { useResponse } from '../../kit/useResponse';
import { readArchicad } from '../archicadReads';
import { useArchicad, useTabMemory } from '../editorContext';
import type { ArchicadEditor } from '../editorTypes';
import { readClassificationItems } from '../elementReads/classifications';
import { SelectField } from '../fields/fields';
import { EntryForm, NewEntryButtons } from './kit/EntryForm';
import { AddDeleteButtons, EntryList, ListAndPane } from './kit/EntryList';
import { FieldRow, FormGrid, TextRow } from './kit/formFields';
import { ManagerDialog } from './kit/ManagerDialog';
import { useListEdits, useManagedList, useWorkingCopy } from './kit/managed';
import { ReadState, useDiscardQuestion } from './kit/ProjectDialog';
import { useEntered } from './kit/useEntered';

/** Classification system last shown in each tab. */
const systemsOfTabs = new WeakMap<ArchicadEditor, string>();

async function readSystems(src: string) {
  const answer = await readArchicad(src, 'GetClassificationSystems');
  return answer && classificationSystemsIn(answer);
}

interface NewItem {
  /** GUID of the parent item; empty for the top level. */
  readonly parent: string;
  readonly code: string;
  readonly name: string;
}

export function ClassificationManagerDialog() {
  const { src } = useArchicad();
  const { value: systems, isMissing: areSystemsMissing } = useResponse(src, () => readSystems(src));
  const [chosen, setChosen] = useTabMemory(systemsOfTabs, '');
  const system = (systems?.find(({ guid }) => guid === chosen) ?? systems?.[0])?.guid ?? null;
  const list = useManagedList(`${src} ${system}`, async () =>
    system === null ? [] : readClassificationItems(src, system),
  );
  const items = system === null ? null : list.value;
  const [form, setForm] = useEntered<NewItem | null>('form', null);
  const copy = useWorkingCopy(items, ({ code, name, description }) => ({ id: code, name, description }));
  const { isSending, isBusy, send } = useListEdits(list);
  const isChanged = copy.change !== null && !isBusy;
  const confirmDiscard = useDiscardQuestion(isChanged);
  const { entry: item, change } = copy;
  const above = items?.find(({ guid }) => guid === form?.parent);
  const canApply = change !== null && copy.texts?.id.trim() !== '';
  const isTaken =
    form !== null &&
    (items ?? []).some(({ code, parent }) => parent === (above?.guid ?? null) && code === form.code.trim());
  const canAdd = form !== null && system !== null && form.code.trim() !== '' && !isTaken;
  const isFormEmpty = `${form?.code ?? ''}${form?.name ?? ''}`.trim() === '';

  function select(guid: string): void {
    confirmDiscard(() => {
      // A click on the selected item deselects it, so that new items can be added at the top level.
      copy.select(guid === item?.guid && !form ? null : guid);
      if (isFormEmpty) setForm(null);
    });
  }
  function apply(): void {
    if (!item || !canApply) return;
    const op = { op: 'ac.class.update' as const, itemId: item.guid, ...change };
    send({ ops: [op], label: `Change the classification ${item.code}` }, ({ status }) => {
      if (status === 'waiting') copy.select(item.guid);
    });
  }
  function add(): void {
    if (!canAdd) return;
    const id = form.code.trim();
    const name = form.name.trim();
    const under = above && { parent: above.guid };
    const op = { op: 'ac.class.create' as const, system, ...under, id, name };
    send({ ops: [op], label: `Add the classification ${id}` }, (outcome) => {
      if (isAccepted(outcome)) setForm(null);
    });
  }
  function remove(item: ClassificationItem): void {
    const { guid, code, name } = item;
    const question = {
      title: `Delete ${name === '' ? code : `${code} ${name}`}?`,
      description:
        "Its sub-items go too, and elements classified with them become unclassified. Dolva cannot undo this; Archicad's own Undo can.",
    };
    const op = { op: 'ac.class.delete' as const, itemIds: [guid] };
    send({ ops: [op], label: `Delete the classification ${code}`, question });
  }

  const rows = useMemo(
    () =>
      (items ?? []).map(({ guid, depth, code, name }) => ({
        id: guid,
        name: `${code} ${name}`,
        depth,
        content: (
          <>
            <span className="shrink-0 text-(--ac-text-2)">{code}</span>
            <span className="truncate">{name}</span>
          </>
        ),
      })),
    [items],
  );
  return (
    <ManagerDialog
      title="Classification Manager"
      note="Items keep their identity when renamed, so classified elements follow."
      className="sm:max-w-[680px]"
      hasUnsent={isChanged || !isFormEmpty}
      isSending={isSending}
      onMain={form ? add : apply}
    >
      <div className="flex items-center gap-3 px-3 pt-3">
        <span>System</span>
        <SelectField
          aria-label="System"
          width={288}
          value={system}
          placeholder="—"
          disabled={!systems || systems.length === 0}
          options={(systems ?? []).map(({ guid, title }) => ({ value: guid, label: title }))}
          onCommit={(guid) => {
            confirmDiscard(() => {
              setChosen(guid);
              copy.select(null);
              if (form) setForm({ ...form, parent: '' });
            });
            return true;
          }}
        />
        {areSystemsMissing && <span className="text-(--ac-text-2)">Archicad did not answer.</span>}
      </div>
      <ListAndPane
        className="h-[280px]"
        listWidth={280}
        list={
          <>
            <EntryList label="Classifications" rows={rows} selected={item?.guid ?? null} onSelect={select}>
              {!items && systems?.length !== 0 && (
                <ReadState isMissing={areSystemsMissing || list.isMissing} />
              )}
            </EntryList>
            <AddDeleteButtons
              addLabel={item ? 'New Under It' : 'New'}
              disabled={!items}
              canDelete={item !== null}
              onAdd={() => setForm({ parent: item?.guid ?? '', code: '', name: '' })}
              onDelete={() => item && remove(item)}
            />
          </>
        }
      >
        {form ? (
          <FormGrid>
            <FieldRow label="Under">{above?.code ?? 'the top of the system'}</FieldRow>
            <TextRow label="Code" isFirst value={form.code} onType={(code) => setForm({ ...form, code })} />
            <TextRow label="Name" value={form.name} onType={(name) => setForm({ ...form, name })} />
            <NewEntryButtons
              canAdd={canAdd}
              problem={isTaken ? 'That code is taken here.' : null}
              onAdd={add}
              onCancel={() => setForm(null)}
            />
          </FormGrid>
        ) : item ? (
          <EntryForm
            key={item.guid}
            copy={copy}
            labels={{ id: 'Code', name: 'Name', description: 'Description' }}
            canApply={canApply}
            onApply={apply}
          />
        ) : (
          <p className="text-(--ac-text-2)">
            Select an item to change it or add one under it; with none selected, New adds at the top.
          </p>
        )}
      </ListAndPane>
    </ManagerDialog>
  );
}

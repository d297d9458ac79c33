import { useMemo, useState } from 'react';
import type { PropertyDefinition } from '../../../../shared/cad/archicad/answers/properties';
import { isAccepted } from '../../kit/edits/outcome';
import { DialogButton } from '../chrome/dialogKit';
import { useArchicad } from '../editorContext';
import { createdGroupsOf, groupCreationLabel, noteGroupStep } from '../edits/createdGroups';
import { SelectField } from '../fields/fields';
import { EntryForm, NewEntryButtons } from './kit/EntryForm';
import { AddDeleteButtons, EntryList, ListAndPane, type ListRow } from './kit/EntryList';
import { FieldRow, FormGrid, TextRow } from './kit/formFields';
import { ManagerDialog } from './kit/ManagerDialog';
import { useListEdits, useManagedList, useWorkingCopy } from './kit/managed';
import { ReadState, useDiscardQuestion } from './kit/ProjectDialog';
import { useEntered } from './kit/useEntered';
import { propertyValueTypes } from './projectChoices';
import { creationOf, type NewProperty, propertyGroups, readPropertyDefinitions } from './propertyDefinitions';

const groupLabel = (group: string) => group || 'No group';

export function PropertyManagerDialog() {
  const { src, store } = useArchicad();
  const list = useManagedList(src, () => readPropertyDefinitions(src));
  const { value: properties, isMissing } = list;
  const [createdGroups, setCreatedGroups] = useState(() => createdGroupsOf(store));
  const [form, setForm] = useEntered<NewProperty | null>('form', null);
  const copy = useWorkingCopy(properties, ({ name, description }) => ({ name, description }));
  const { isSending, isBusy, send } = useListEdits(list);
  const confirmDiscard = useDiscardQuestion(copy.change !== null && !isBusy);
  const groups = useMemo(() => propertyGroups(properties ?? [], createdGroups), [properties, createdGroups]);
  const rows = useMemo(() => (properties ? listRows(properties, groups) : []), [properties, groups]);
  const { entry: property, change } = copy;
  const canApply = change !== null && copy.texts?.name.trim() !== '';
  // Archicad can't add a property without a group.
  const namedGroups = groups.filter((group) => group !== '');
  const creation = form && creationOf(form, namedGroups);

  function select(guid: string): void {
    // Selecting a property discards an empty form for a new one.
    if (form?.name.trim() === '') setForm(null);
    if (guid !== property?.guid) confirmDiscard(() => copy.select(guid));
  }
  function apply(): void {
    if (!property || !canApply) return;
    const { guid: propertyId, name } = property;
    const op = { op: 'ac.prop.update' as const, propertyId, ...change };
    send({ ops: [op], label: `Change the property ${name}` }, ({ status }) => {
      if (status === 'waiting') copy.select(propertyId);
    });
  }
  function add(): void {
    if (!form || !creation) return;
    const name = form.name.trim();
    const isGroup = form.kind === 'group';
    const label = isGroup ? groupCreationLabel(name) : `Add the property ${name}`;
    send({ ops: [creation], label }, (outcome) => {
      if (isAccepted(outcome)) {
        setForm(null);
        noteGroupStep(store, label, true);
        setCreatedGroups(createdGroupsOf(store));
      }
    });
  }
  function remove(property: PropertyDefinition): void {
    const { guid, name } = property;
    const question = {
      title: `Delete ${name}?`,
      description: "Every element's value of it goes too. Dolva cannot undo this; Archicad's own Undo can.",
    };
    const op = { op: 'ac.prop.delete' as const, propertyIds: [guid] };
    send({ ops: [op], label: `Delete the property ${name}`, question });
  }

  return (
    <ManagerDialog
      title="Property Manager"
      note="Custom properties by group. A new property is available for every classification."
      className="sm:max-w-[680px]"
      hasUnsent={(copy.change !== null && !isBusy) || (form !== null && form.name.trim() !== '')}
      isSending={isSending}
      onMain={form ? add : apply}
    >
      <ListAndPane
        className="h-[300px]"
        listWidth={260}
        list={
          <>
            <EntryList label="Properties" rows={rows} selected={property?.guid ?? null} onSelect={select}>
              {!properties && <ReadState isMissing={isMissing} />}
            </EntryList>
            <AddDeleteButtons
              addLabel="New"
              disabled={!properties}
              canDelete={property !== null}
              onAdd={() =>
                setForm({
                  kind: 'property',
                  name: '',
                  group: namedGroups[0] ?? '',
                  type: propertyValueTypes[0]?.value ?? '',
                })
              }
              onDelete={() => property && remove(property)}
            />
          </>
        }
      >
        {form ? (
          <NewPropertyForm
            form={form}
            groups={namedGroups}
            canAdd={creation !== null}
            onChange={(changed) => setForm({ ...form, ...changed })}
            onAdd={add}
            onCancel={() => setForm(null)}
          />
        ) : property ? (
          <EntryForm
            key={property.guid}
            copy={copy}
            labels={{ name: 'Name', description: 'Description' }}
            canApply={canApply}
            onApply={apply}
          >
            <FieldRow label="Group">{groupLabel(property.group)}</FieldRow>
          </EntryForm>
        ) : (
          <p className="text-(--ac-text-2)">Select a property to rename it, or add a property or a group.</p>
        )}
      </ListAndPane>
    </ManagerDialog>
  );
}

const listRows = (properties: readonly PropertyDefinition[], groups: readonly string[]): readonly ListRow[] =>
  groups.flatMap((group) => [
    { id: `group ${group}`, name: group, isHeading: true, content: groupLabel(group) },
    ...properties
      .filter((property) => property.group === group)
      .map(({ guid, name, type }) => ({
        id: guid,
        name,
        content: (
          <>
            <span className="min-w-0 flex-1 truncate">{name}</span>
            <span className="text-(--ac-text-3) text-xs">{type}</span>
          </>
        ),
      })),
  ]);

interface NewPropertyFormProps {
  readonly form: NewProperty;
  readonly groups: readonly string[];
  readonly canAdd: boolean;
  onChange(changed: Partial<NewProperty>): void;
  onAdd(): void;
  onCancel(): void;
}

const KINDS = { property: 'Property', group: 'Group' } as const;

function NewPropertyForm({ form, groups, canAdd, onChange, onAdd, onCancel }: NewPropertyFormProps) {
  const { kind, name, group, type } = form;
  const choose = (changed: Partial<NewProperty>) => {
    onChange(changed);
    return true;
  };
  return (
    <FormGrid>
      <FieldRow label="New">
        {(['property', 'group'] as const).map((each) => (
          <DialogButton
            key={each}
            aria-pressed={each === kind}
            className={each === kind ? 'mr-1 bg-(--ac-selected)' : 'mr-1'}
            onClick={() => onChange({ kind: each })}
          >
            {KINDS[each]}
          </DialogButton>
        ))}
      </FieldRow>
      <TextRow label="Name" isFirst value={name} onType={(text) => onChange({ name: text })} />
      {kind === 'property' && (
        <>
          <FieldRow label="Group">
            <SelectField
              aria-label="Group"
              width={220}
              value={group}
              disabled={groups.length === 0}
              options={groups.map((value) => ({ value, label: value }))}
              onCommit={(value) => choose({ group: value })}
            />
          </FieldRow>
          <FieldRow label="Type">
            <SelectField
              aria-label="Type"
              width={220}
              value={type}
              options={propertyValueTypes}
              onCommit={(value) => choose({ type: value })}
            />
          </FieldRow>
        </>
      )}
      <NewEntryButtons
        canAdd={canAdd}
        problem={kind === 'property' && groups.length === 0 ? 'Add a group first.' : null}
        onAdd={onAdd}
        onCancel={onCancel}
      />
    </FormGrid>
  );
}

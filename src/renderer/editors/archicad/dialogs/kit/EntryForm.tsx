import type { ReactNode } from 'react';
import { DialogButton } from '../../chrome/dialogKit';
import { FormGrid, TextRow } from './formFields';
import type { WorkingCopy } from './managed';

export interface EntryFormProps<Field extends string> {
  readonly copy: WorkingCopy<unknown, Field>;
  /** Labels of the text fields, in the order in which they are shown. */
  readonly labels: Readonly<Record<Field, string>>;
  readonly canApply: boolean;
  onApply(): void;
  /** Additional rows. */
  readonly children?: ReactNode;
}

/** Form for the texts of the selected entry. Use the entry's GUID as `key`. */
export function EntryForm<Field extends string>(props: EntryFormProps<Field>) {
  const { copy, labels, canApply, onApply, children } = props;
  return (
    <FormGrid>
      {(Object.keys(labels) as Field[]).map((field) => (
        <TextRow
          key={field}
          label={labels[field]}
          lines={field === 'description' ? 3 : 1}
          value={copy.texts?.[field] ?? ''}
          onType={(text) => copy.type(field, text)}
        />
      ))}
      {children}
      <DialogButton primary className="col-start-2 justify-self-start" disabled={!canApply} onClick={onApply}>
        Apply
      </DialogButton>
    </FormGrid>
  );
}

export interface NewEntryButtonsProps {
  readonly canAdd: boolean;
  /** Reason why the entry can't be added, if it isn't obvious. */
  readonly problem: string | null;
  onAdd(): void;
  onCancel(): void;
}

/** Buttons below the fields of a new entry. */
export const NewEntryButtons = ({ canAdd, problem, onAdd, onCancel }: NewEntryButtonsProps) => (
  <>
    <span className="col-start-2 flex gap-2">
      <DialogButton primary disabled={!canAdd} onClick={onAdd}>
        Add
      </DialogButton>
      <DialogButton onClick={onCancel}>Cancel</DialogButton>
    </span>
    {problem && <p className="col-start-2 text-(--ac-orange)">{problem}</p>}
  </>
);

import { useResponse } from '../../kit/useResponse';
import { useArchicad } from '../editorContext';
import { SelectField } from '../fields/fields';
import { CopyDialog, ReadForm } from './kit/CopyDialog';
import { AmountField } from './kit/formFields';
import { useEntered } from './kit/useEntered';
import { unitLabel, workingUnits } from './projectChoices';
import {
  changedUnits,
  decimalsFrom,
  type QuantityRow,
  quantityRows,
  readWorkingUnits,
  type WorkingUnits,
} from './projectInfo';

export function ProjectPreferencesDialog() {
  const { src } = useArchicad();
  const answer = useResponse(src, () => readWorkingUnits(src));
  const [chosen, setChosen] = useEntered<WorkingUnits>('units', {});
  const changes = answer.value ? changedUnits(answer.value, chosen) : {};
  const op = { op: 'ac.prefs' as const, set: { workingUnits: changes } };
  return (
    <CopyDialog
      title="Project Preferences"
      note="Working Units: how Archicad shows the model's lengths, areas, volumes and angles."
      className="sm:max-w-[460px]"
      edit={Object.keys(changes).length > 0 ? { ops: [op], label: 'Change the working units' } : null}
    >
      <ReadForm answer={answer} className="grid-cols-[90px_1fr_70px]">
        {(read) => (
          <>
            <span className="col-start-2 text-(--ac-text-2) text-xs">Unit</span>
            <span className="text-(--ac-text-2) text-xs">Decimals</span>
            {quantityRows(read, chosen).map((row) => (
              <UnitRow
                key={row.quantity}
                row={row}
                onChange={(change) =>
                  setChosen({ ...chosen, [row.quantity]: { ...chosen[row.quantity], ...change } })
                }
              />
            ))}
          </>
        )}
      </ReadForm>
    </CopyDialog>
  );
}

interface UnitRowProps {
  readonly row: QuantityRow;
  onChange(change: { readonly unit?: string; readonly decimals?: number }): void;
}

function UnitRow({ row: { quantity, label, unit, decimals }, onChange }: UnitRowProps) {
  return (
    <>
      <span>{label}</span>
      {quantity === 'volume' ? (
        <span className="px-1.5">{unitLabel(unit)}</span>
      ) : (
        <SelectField
          aria-label={`Unit of ${label}`}
          variant="nav"
          value={unit ?? null}
          placeholder={unitLabel(undefined)}
          options={workingUnits[quantity].map((value) => ({ value, label: unitLabel(value) }))}
          onCommit={(value) => {
            onChange({ unit: value });
            return true;
          }}
        />
      )}
      <AmountField
        label={`Decimals of ${label}`}
        value={decimals}
        take={decimalsFrom}
        onType={(typed) => onChange({ decimals: typed })}
      />
    </>
  );
}

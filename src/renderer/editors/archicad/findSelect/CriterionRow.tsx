import type { ClassificationSystem } from '../../../../shared/cad/archicad/answers/classifications';
import type { PropertyDefinition } from '../../../../shared/cad/archicad/answers/properties';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { GlassInput } from '../../../kit/controls/Field';
import { useResponse } from '../../kit/useResponse';
import { CloseIcon } from '../chrome/icons/controls';
import { useArchicad } from '../editorContext';
import type { FieldOption } from '../editorTypes';
import { readClassificationTree } from '../elementReads/classifications';
import { SelectField } from '../fields/fields';
import {
  type Criterion,
  type CriterionField,
  type CriterionOp,
  criterionFields,
  criterionOpLabels,
} from './criteria';

const VALUE_W = 200;

export interface CriterionRowProps {
  readonly criterion: Criterion;
  readonly plan: PlanDocument;
  /** Element types in the plan. */
  readonly types: readonly string[];
  /** Null until Archicad has returned them. */
  readonly properties: readonly PropertyDefinition[] | null;
  readonly systems: readonly ClassificationSystem[] | null;
  onField(field: CriterionField): void;
  onChange(changes: Partial<Criterion>): void;
  onRemove(): void;
}

/** Row with the field of a criterion, the comparison, and the value. */
export function CriterionRow(props: CriterionRowProps) {
  const { criterion, onField, onChange, onRemove } = props;
  const kind = criterionFields.find(({ field }) => field === criterion.field);
  return (
    <div className="flex items-center gap-1.5">
      <SelectField
        aria-label="Criterion"
        width={118}
        value={criterion.field}
        options={criterionFields.map(({ field, label }) => ({ value: field, label }))}
        onCommit={(field) => {
          onField(field as CriterionField);
          return true;
        }}
      />
      <Subject {...props} />
      <SelectField
        aria-label="Comparison"
        width={76}
        value={criterion.op}
        options={(kind?.ops ?? []).map((op) => ({ value: op, label: criterionOpLabels[op] }))}
        onCommit={(op) => {
          onChange({ op: op as CriterionOp });
          return true;
        }}
      />
      <Value {...props} />
      <button
        type="button"
        aria-label="Remove criterion"
        title="Remove criterion"
        className="focus-inset ml-auto grid size-5 shrink-0 place-items-center rounded-sm text-(--ac-icon) hover:bg-(--ac-hover)"
        onClick={onRemove}
      >
        <CloseIcon />
      </button>
    </div>
  );
}

/** Menu for the property or the classification system. */
function Subject({ criterion: { field, key }, properties, systems, onChange }: CriterionRowProps) {
  if (field !== 'property' && field !== 'classification') return null;
  const isProperty = field === 'property';
  const options: readonly FieldOption[] | undefined = isProperty
    ? properties?.map(({ guid, group, name }) => ({
        value: guid,
        label: group ? `${group} › ${name}` : name,
      }))
    : systems?.map(({ guid, title }) => ({ value: guid, label: title }));
  const isNone = options?.length === 0;
  const chosen = options?.find(({ value }) => value === key);
  return (
    <SelectField
      aria-label={isProperty ? 'Property' : 'Classification system'}
      width={150}
      value={key ?? null}
      placeholder=""
      disabled={!options || isNone}
      title={isNone && isProperty ? 'The project has no custom properties' : chosen?.label}
      options={options ?? []}
      onCommit={(guid) => {
        onChange({ key: guid, value: '' });
        return true;
      }}
    />
  );
}

function Value({ criterion, plan, types, properties, onChange }: CriterionRowProps) {
  const { field, op, value, key } = criterion;
  const shared = {
    'aria-label': 'Value',
    width: VALUE_W,
    value,
    onCommit(chosen: string) {
      onChange({ value: chosen });
      return true;
    },
  };
  switch (field) {
    case 'type':
      return <SelectField {...shared} options={types.map((type) => ({ value: type, label: type }))} />;
    case 'layer':
      return (
        <SelectField
          {...shared}
          options={plan.layers.map(({ index, name }) => ({ value: String(index), label: name }))}
        />
      );
    case 'story':
      return (
        <SelectField
          {...shared}
          options={plan.stories
            .toSorted((a, b) => b.index - a.index)
            .map(({ index, name }) => ({ value: String(index), label: `${index}. ${name}` }))}
        />
      );
    case 'classification':
      return key === undefined ? null : <ClassificationValue key={key} {...shared} system={key} />;
  }
  const choices = properties?.find(({ guid }) => guid === key)?.choices;
  if (choices && op !== 'contains') {
    return (
      <SelectField
        {...shared}
        emptyLabel="(empty)"
        options={[...choices.values()].map((choice) => ({ value: choice, label: choice }))}
      />
    );
  }
  return (
    <GlassInput
      aria-label="Value"
      autoComplete="off"
      spellCheck={false}
      placeholder={op === 'contains' ? 'text' : '(empty)'}
      className="h-[22px] rounded-[5px] px-1.5 text-sm"
      style={{ width: VALUE_W }}
      value={value}
      onChange={({ target }) => onChange({ value: target.value })}
    />
  );
}

interface ClassificationValueProps {
  readonly system: string;
  readonly value: string;
  onCommit(value: string): boolean;
}

function ClassificationValue({ system, ...rest }: ClassificationValueProps) {
  const { src } = useArchicad();
  const { value: options } = useResponse(system, () => readClassificationTree(src, system));
  return <SelectField {...rest} disabled={!options} options={options ?? []} />;
}

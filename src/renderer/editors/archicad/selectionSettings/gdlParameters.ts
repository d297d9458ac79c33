import { filledText, recordsInPlace, recordsOf, textOr } from '../../../../shared/read';
import type { FieldOption } from '../editorTypes';

type Fields = Readonly<Record<string, unknown>>;

/** A parameter of the library part that all selected elements use. */
export interface GdlParameter {
  readonly name: string;
  readonly label: string;
  /** Archicad's name for the type. A "Title" is a heading for the parameters below it. */
  readonly type: string;
  /** Value of the first element. */
  readonly value: unknown;
  readonly varies: boolean;
  readonly isEditable: boolean;
  /** Allowed values, or null if any value of the type is allowed. */
  readonly options: readonly FieldOption[] | null;
}

const EDITABLE = ['Length', 'Angle', 'RealNum', 'RealNumber', 'Integer', 'Boolean', 'String'];
const READ_ONLY = ['Hidden', 'Fixed', 'Disabled'];

/** Returns null unless the parameters of every element were read. */
export function gdlParametersIn(answer: Fields | null, elements: number): readonly GdlParameter[] | null {
  const lists = recordsInPlace(answer?.gdlParametersOfElements).map((entry) => recordsOf(entry?.parameters));
  const [first] = lists;
  if (lists.length !== elements || !first || first.length === 0) return null;
  const others = lists.slice(1).map((list) => new Map(list.map(({ name, value }) => [name, value])));
  return first.flatMap((parameter): GdlParameter[] => {
    const { value, dimension1, isLocked } = parameter;
    const name = textOr(parameter.name, '');
    const type = textOr(parameter.type, '');
    const flags = Array.isArray(parameter.flags) ? parameter.flags : [];
    const isTable = Boolean(dimension1) && !(Array.isArray(dimension1) && dimension1.length === 0);
    if (name === '' || flags.includes('Hidden') || type === 'Separator' || isTable) return [];
    const written = JSON.stringify(value);
    return [
      {
        name,
        type,
        value,
        label: filledText(parameter.displayName) ?? name,
        varies: others.some((of) => JSON.stringify(of.get(name)) !== written),
        isEditable:
          EDITABLE.includes(type) && isLocked !== true && !flags.some((flag) => READ_ONLY.includes(flag)),
        options: optionsOf(parameter),
      },
    ];
  });
}

/** Returns null if other values are allowed, too, or if one of the values can't be shown in a list. */
function optionsOf({ possibleValues, canHaveCustomValue }: Fields): readonly FieldOption[] | null {
  if (!Array.isArray(possibleValues) || possibleValues.length === 0 || canHaveCustomValue === true)
    return null;
  const options = possibleValues.map((possible: unknown): FieldOption | null => {
    if (typeof possible === 'string') return { value: possible, label: possible };
    if (typeof possible !== 'object' || possible === null) return null;
    const { value, flag, description } = possible as Fields;
    if (typeof value !== 'number' || flag) return null;
    return { value: String(value), label: filledText(description) ?? String(value) };
  });
  const known = options.filter((option) => option !== null);
  return known.length === options.length ? known : null;
}

import type { PlanElement } from '../../../../../shared/cad/plan';
import type { RevitElementDetails, RevitParameter } from '../../../../../shared/cad/revit/operations';
import { areaText, formatMillimetres, lengthText } from '../../../../kit/text/typedNumber';
import type { RevitOptimisticElements } from '../../editorTypes';
import { groupedBy } from '../groupedBy';
import { paramGroupRank, revitParamGroupName } from './paramGroups';

/** Type of the field with which a value is edited. */
export type RevitParamKind =
  ('readonly' | 'text' | 'mm' | 'deg' | 'number' | 'yesno') | ('level' | 'phase' | 'workset' | 'select');

export interface RevitParamRow {
  readonly key: string;
  readonly name: string;
  readonly value: string;
  readonly readOnly: boolean;
  /** Whether the selected elements have different values. */
  readonly varies: boolean;
  readonly kind: RevitParamKind;
  /** Parameter of the first element that has it. Absent for rows that only display something. */
  readonly param?: RevitParameter;
}

export interface RevitParamRowGroup {
  readonly label: string;
  readonly rows: readonly RevitParamRow[];
}

export const VARIES = '<varies>';

const LEVEL_PARAMS: ReadonlySet<string> = new Set([
  'WALL_BASE_CONSTRAINT',
  'WALL_HEIGHT_TYPE',
  'LEVEL_PARAM',
  'SCHEDULE_LEVEL_PARAM',
  'FAMILY_LEVEL_PARAM',
  'FAMILY_BASE_LEVEL_PARAM',
  'FAMILY_TOP_LEVEL_PARAM',
  'INSTANCE_REFERENCE_LEVEL_PARAM',
  'INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM',
  'RBS_START_LEVEL_PARAM',
  'ROOF_BASE_LEVEL_PARAM',
  'ROOF_UPTO_LEVEL_PARAM',
  'STAIRS_BASE_LEVEL_PARAM',
  'STAIRS_TOP_LEVEL_PARAM',
]);
const PHASE_PARAMS: ReadonlySet<string> = new Set(['PHASE_CREATED', 'PHASE_DEMOLISHED']);
const WORKSET_PARAM = 'ELEM_PARTITION_PARAM';

export function revitParamDisplay({ display, value, unit }: RevitParameter): string {
  if (display) return display;
  if (value === undefined || value === null) return '';
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  if (typeof value !== 'number') return String(value);
  switch (unit) {
    case 'm':
      return lengthText(value);
    case 'm2':
      return areaText(value);
    case 'm3':
      return `${value.toFixed(2)} m³`;
    case 'deg':
      return `${value.toFixed(2)}°`;
    default:
      return unit ? `${value} ${unit}` : String(value);
  }
}

export function revitParamKind(
  key: string,
  { read_only, is_type, storage, unit, value, display }: RevitParameter,
  levelNames: ReadonlySet<string>,
): RevitParamKind {
  if (read_only || is_type) return 'readonly';
  if (key === WORKSET_PARAM) return 'workset';
  const isSwitch = typeof value === 'boolean';
  switch (storage) {
    case 'String':
      return 'text';
    case 'Double':
      return unit === 'm' ? 'mm' : unit === 'deg' ? 'deg' : 'number';
    case 'Integer':
      return isSwitch || display === 'Yes' || display === 'No' ? 'yesno' : 'readonly';
    case 'ElementId':
      if (LEVEL_PARAMS.has(key) || levelNames.has(display ?? '')) return 'level';
      return PHASE_PARAMS.has(key) ? 'phase' : 'readonly';
    default:
      return isSwitch ? 'yesno' : 'readonly';
  }
}

/** Returns the initial text of a field when the user starts to edit it. */
export function revitParamEditText(kind: RevitParamKind, display: string, value: unknown): string {
  if (display === VARIES) return '';
  const isNumber = typeof value === 'number';
  if (kind === 'mm') return isNumber ? formatMillimetres(value) : display.replace(/\s*mm$/i, '');
  if (kind === 'deg') return isNumber ? shortDegrees(value) : display.replace(/\s*(?:°|deg)$/i, '');
  return display;
}

/** Returns the number with at most two decimals. */
export const shortDegrees = (value: number): string => String(Number(value.toFixed(2)));

interface Merged extends Omit<RevitParamRow, 'value' | 'varies'> {
  readonly group: string;
  readonly values: Set<string>;
  /** Names of the categories whose elements have the parameter. */
  readonly categories: Set<string>;
}

type ReadElement = Pick<RevitElementDetails, 'id' | 'parameters'> &
  Partial<Pick<RevitElementDetails, 'category'>>;

/**
 * Merges the parameters of several elements into one table. Elements that lack a parameter don't affect its
 * value. Without `isWhole`, the selection has other elements, whose values are unknown.
 */
export function mergeRevitParams(
  elements: readonly ReadElement[],
  ahead: RevitOptimisticElements['params'],
  levelNames: ReadonlySet<string>,
  isWhole = true,
): readonly RevitParamRowGroup[] {
  const merged = new Map<string, Merged>();
  for (const { id, parameters, category } of elements) {
    const edited = ahead.get(String(id));
    for (const [key, read] of Object.entries(parameters)) {
      if (read.is_type) continue;
      const param = edited?.[key] ?? read;
      const known = merged.get(key);
      const readOnly = known?.readOnly === true || param.read_only === true;
      const values = known?.values ?? new Set();
      values.add(revitParamDisplay(param));
      const categories = known?.categories ?? new Set();
      if (category) categories.add(category.name);
      merged.set(key, {
        key,
        name: param.name || key,
        group: revitParamGroupName(param.group),
        param,
        kind: revitParamKind(key, param, levelNames),
        ...known,
        readOnly,
        values,
        categories,
      });
    }
  }
  // Parameters of different categories can have the same name.
  const byName = groupedBy(merged.values(), ({ name }) => name);
  const nameOf = ({ name, categories }: Merged) =>
    categories.size > 0 && (byName.get(name)?.length ?? 0) > 1
      ? `${name} (${[...categories].join(', ')})`
      : name;
  const groups = groupedBy(merged.values(), ({ group }) => group);
  return [...groups]
    .map(([label, rows]) => ({
      label,
      rows: rows.map((row) => {
        const { group: _, categories: _categories, values, ...shown } = row;
        return {
          ...shown,
          name: nameOf(row),
          ...(isWhole ? shared(values) : { value: VARIES, varies: true }),
          kind: row.readOnly ? ('readonly' as const) : row.kind,
        };
      }),
    }))
    .sort((a, b) => paramGroupRank(a.label) - paramGroupRank(b.label) || a.label.localeCompare(b.label));
}

/** Returns rows with data from the plan, used until Revit has returned the details. */
export function revitRowsWithoutDetails(
  elements: readonly PlanElement[],
  storyName: (index: number) => string | undefined,
): readonly RevitParamRowGroup[] {
  const row = (key: string, name: string, read: (element: PlanElement) => string | undefined) =>
    shownRow(
      key,
      name,
      shared(new Set(elements.map(read).filter((text) => text !== undefined && text !== ''))),
    );
  return [
    { label: 'Constraints', rows: [row('level', 'Level', ({ story }) => storyName(story))] },
    {
      label: 'Identity Data',
      rows: [
        row('category', 'Category', ({ category }) => category),
        row('family', 'Family', ({ family }) => family),
        row('type', 'Type', ({ typeName }) => typeName),
        row('id', 'Element ID', ({ guid }) => guid),
      ],
    },
  ];
}

/** Returns a read-only row. */
export const shownRow = (
  key: string,
  name: string,
  content: Pick<RevitParamRow, 'value' | 'varies'>,
): RevitParamRow => ({ key, name, readOnly: true, kind: 'readonly', ...content });

function shared(values: ReadonlySet<string | undefined>): Pick<RevitParamRow, 'value' | 'varies'> {
  const varies = values.size > 1;
  return { value: varies ? VARIES : ([...values][0] ?? ''), varies };
}

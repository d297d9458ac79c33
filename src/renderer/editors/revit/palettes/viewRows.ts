import type { RevitDocState, RevitOpenView, RevitViewRecord } from '../editorTypes';
import { isPlanKind, revitViewInfo, revitViewRecordOfTab, sheetOfRecord, storyOf } from '../store/readers';
import { type RevitParamRowGroup, shownRow } from './params/paramRows';

type Views = Pick<RevitDocState, 'plan' | 'views' | 'viewPlans'>;

/** Returns Revit's record of an open view. */
export function revitRecordOfView(
  state: Pick<Views, 'plan' | 'views'>,
  view: RevitOpenView | undefined,
): RevitViewRecord | null {
  const ofType = (wanted: string) =>
    state.views.filter(({ type, is_template }) => type === wanted && !is_template);
  if (view?.kind === '3d') {
    const models = ofType('ThreeD');
    return models.find(({ name }) => name === '{3D}') ?? models[0] ?? null;
  }
  if (view?.kind === 'image') return state.views.find(({ id }) => id === view.viewId) ?? null;
  const known = revitViewRecordOfTab(state, view);
  if (known) return known;
  const level = storyOf(state.plan, view?.story)?.revitId;
  const plans = ofType(view?.kind === 'ceiling' ? 'CeilingPlan' : 'FloorPlan');
  return plans.find(({ level_id }) => level !== undefined && level_id === level) ?? null;
}

export interface ViewDescription {
  readonly name: string;
  readonly kind: RevitOpenView['kind'];
  /** Name of the story. */
  readonly level?: string | undefined;
  readonly scale?: number;
  readonly sheet?: { readonly number: string; readonly name: string | null } | null;
  /** Name of the phase. */
  readonly phase?: string;
}

export function describeView(state: Views, view: RevitOpenView | undefined): ViewDescription {
  const { title = '', kind = 'plan', story } = view ?? {};
  const { scale, sheet } = revitViewInfo(state, view);
  return {
    name: title,
    kind,
    level: storyOf(state.plan, story)?.name,
    ...(isPlanKind(kind) && { scale, sheet }),
  };
}

/** Returns the rows that the Properties palette shows for a view. */
export function revitViewRows(
  record: RevitViewRecord | null,
  { name, kind, level, phase, ...described }: ViewDescription,
): readonly RevitParamRowGroup[] {
  const scale = described.scale ?? record?.scale ?? 100;
  const sheet = described.sheet ?? sheetOfRecord(record);
  const row = (key: string, label: string, value = '') => shownRow(key, label, { value, varies: false });
  return [
    {
      label: 'Graphics',
      rows: [
        row('scale', 'View Scale', record?.scale === null ? 'Custom' : `1 : ${scale}`),
        row('scaleValue', 'Scale Value 1:', String(scale)),
        row('displayModel', 'Display Model', 'Normal'),
        row('detail', 'Detail Level', record?.detail_level || (kind === '3d' ? 'Fine' : 'Medium')),
        row('parts', 'Parts Visibility', 'Show Original'),
        row('vg', 'Visibility/Graphics Overrides', 'Edit...'),
        row('gdo', 'Graphic Display Options', 'Edit...'),
        row('discipline', 'Discipline', record?.discipline || 'Architectural'),
      ],
    },
    {
      label: 'Identity Data',
      rows: [
        row('name', 'View Name', record?.name || name),
        row('dependency', 'Dependency', 'Independent'),
        row('titleOnSheet', 'Title on Sheet'),
        ...(sheet
          ? [
              row('sheetNumber', 'Sheet Number', sheet.number),
              row('sheetName', 'Sheet Name', sheet.name ?? ''),
            ]
          : []),
        row('template', 'View Template', '<None>'),
        ...(isPlanKind(kind) ? [row('level', 'Associated Level', level)] : []),
      ],
    },
    {
      label: 'Extents',
      rows: [row('crop', 'Crop View', 'No'), row('cropVisible', 'Crop Region Visible', 'No')],
    },
    {
      label: 'Phasing',
      rows: [row('phaseFilter', 'Phase Filter', 'Show All'), row('phase', 'Phase', phase)],
    },
  ];
}

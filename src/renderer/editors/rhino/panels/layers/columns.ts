import { readStoredJson, writeStoredJson } from '../../sidebar/kit/values';

const KEY = 'dolva.rhino.layers.columns';

/** Columns of the table in order, without the name. */
export const rhinoLayerColumns = [
  { id: 'current', label: 'Current', width: 22 },
  { id: 'on', label: 'On', width: 22 },
  { id: 'lock', label: 'Lock', width: 22 },
  { id: 'color', label: 'Color', width: 22 },
  { id: 'material', label: 'Material', width: 64, header: 'Material' },
  { id: 'linetype', label: 'Linetype', width: 84, header: 'Linetype' },
  { id: 'print_color', label: 'Print Color', width: 22 },
  { id: 'print_width', label: 'Print Width', width: 74, header: 'Print Width' },
  { id: 'section', label: 'Section Style', width: 84, header: 'Section Style' },
  { id: 'new_detail', label: 'New Detail On', width: 22 },
  { id: 'model', label: 'Model On', width: 22 },
] as const;

export type LayerColumn = (typeof rhinoLayerColumns)[number];

export function storedColumns(): ReadonlySet<string> {
  const stored = readStoredJson(KEY, null);
  return new Set(Array.isArray(stored) ? stored : rhinoLayerColumns.map(({ id }) => id));
}

export const storeColumns = (columns: ReadonlySet<string>): void => writeStoredJson(KEY, [...columns]);

/** Names of the parameter groups, in the same order as in Revit's Properties palette. */
const ORDER: readonly string[] = [
  'Constraints',
  'Graphics',
  'Materials and Finishes',
  'Construction',
  'Structural',
  'Dimensions',
  'Identity Data',
  'Phasing',
  'Mechanical',
  'Mechanical - Airflow',
  'Mechanical - Loads',
  'Electrical',
  'Electrical - Loads',
  'Plumbing',
  'Fire Protection',
  'Text',
  'Data',
  'Analytical Model',
  'Extents',
  'Camera',
  'Other',
];

/** Names that can't be derived from the key of the group. */
const NAMES: Readonly<Record<string, string>> = {
  materials: 'Materials and Finishes',
  'materials-and-finishes': 'Materials and Finishes',
  geometry: 'Dimensions',
  identity: 'Identity Data',
  invalid: 'Other',
  'mechanical-airflow': 'Mechanical - Airflow',
  'mechanical-loads': 'Mechanical - Loads',
  'electrical-loads': 'Electrical - Loads',
};

/**
 * Returns the name of a group for Revit's id, such as "PG_CONSTRAINTS" or
 * "autodesk.parameter.group:constraints-1.0.0".
 */
export function revitParamGroupName(id: string | null | undefined): string {
  if (!id) return 'Other';
  const key = id
    .replace(/^autodesk\.parameter\.group:([^-]*).*$/i, '$1')
    .replace(/^PG_/, '')
    .replace(/([a-z])([A-Z])/g, '$1-$2')
    .replace(/[_\s]+/g, '-')
    .toLowerCase();
  const words = key.split('-').map((word) => word.charAt(0).toUpperCase() + word.slice(1));
  return (Object.hasOwn(NAMES, key) && NAMES[key]) || words.join(' ');
}

export function paramGroupRank(name: string): number {
  const rank = ORDER.indexOf(name);
  return rank === -1 ? ORDER.length : rank;
}

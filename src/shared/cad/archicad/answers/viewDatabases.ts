import { filledOr, recordsOf } from '../../../read';
import type { ViewDatabase } from '../../plan';
import { guidOf } from '../guids';

/** Types of databases that Dolva shows as views: all except floor plans and the 3D model. */
export const VIEW_DATABASE_TYPES = [
  'Section',
  'Elevation',
  'InteriorElevation',
  'Detail',
  'Worksheet',
  'DocumentFrom3D',
  'Layout',
];

/** Reads the views in a response to "GetDatabases". */
export function viewDatabasesIn(response: Readonly<Record<string, unknown>>): readonly ViewDatabase[] {
  return recordsOf(response.databases).flatMap((entry) => {
    const databaseId = guidOf(entry.databaseId);
    if (databaseId === null) return [];
    const navigatorItemId = guidOf(entry.navigatorItemId);
    return {
      databaseId,
      kind: filledOr(entry.type, 'View'),
      name: filledOr(entry.name, 'View'),
      referenceId: filledOr(entry.referenceId, null),
      ...(navigatorItemId !== null && { navigatorItemId }),
    };
  });
}

import type { ProjectListingEntry } from '../../../shared/records/tools';

/** Length of the entry in the JSON text of the list, with the comma that parts it from the next. */
export function manifestEntryCost({ path, kind, size, ext, preview }: ProjectListingEntry): number {
  return JSON.stringify({ path, kind, size, ext, preview }).length + 1;
}

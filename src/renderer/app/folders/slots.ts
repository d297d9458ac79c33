/*
 * What opening a folder asks of features that this build does not have. A feature takes its place by
 * exporting the same name from its own folder; the imports in this folder then point there.
 */

/** Replaces the empty starter files of a new folder; answers the names of those that stay empty, too. */
export async function fillProjectTemplateWithToast(
  _dir: string,
  fileNames: readonly string[],
  _templateId: string,
): Promise<{ readonly filled: readonly string[]; readonly failed: readonly string[] }> {
  return { filled: [], failed: fileNames };
}

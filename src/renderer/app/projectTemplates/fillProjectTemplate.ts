import { projectTemplate } from '../../../shared/projectTemplates';
import { withLoadingToast } from '../../kit/notices/loadingToast';
import { extensionOf } from '../../kit/text/text';
import { starterContent } from './templateContent';

export interface FilledTemplate {
  /** Names of the files that received their content. */
  readonly filled: readonly string[];
  readonly failed: readonly string[];
}

/**
 * Fills the empty starter files of a new folder with content from the service. Files without content there
 * stay empty.
 */
export async function fillProjectTemplate(
  dir: string,
  fileNames: readonly string[],
  templateId: string,
): Promise<FilledTemplate> {
  const version = projectTemplate(templateId)?.starterVersion;
  const files: { readonly name: string; readonly bytes: Uint8Array }[] = [];
  const failed: string[] = [];
  for (const name of fileNames) {
    const content = await starterContent(extensionOf(name), version);
    if (content.kind === 'ready') files.push({ name, bytes: content.bytes });
    if (content.kind === 'failed') failed.push(name);
  }
  if (files.length === 0) return { filled: [], failed };
  const { written } = await dolva.projectTemplates.fill({ dir, files });
  const missed = files.map(({ name }) => name).filter((name) => !written.includes(name));
  return { filled: written, failed: [...failed, ...missed] };
}

/** Fills the starter files and shows a message if this takes a moment. */
export async function fillProjectTemplateWithToast(
  dir: string,
  fileNames: readonly string[],
  templateId: string,
): Promise<FilledTemplate> {
  if (fileNames.length === 0) return { filled: [], failed: [] };
  return withLoadingToast('Getting the project template…', fillProjectTemplate(dir, fileNames, templateId));
}

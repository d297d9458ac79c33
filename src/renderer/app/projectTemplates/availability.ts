import { projectTemplate, STARTED_TEMPLATES } from '../../../shared/projectTemplates';
import { contentKey, refreshTemplateIndex, starterContent } from './templateContent';

/** Downloads the starter files in advance, while the user is still choosing a folder. */
export function prefetchTemplate(templateId: string): void {
  const template = projectTemplate(templateId);
  for (const ext of template?.files ?? []) void starterContent(ext, template?.starterVersion);
}

/** Returns the ids of templates that need a starter file which the service doesn't have. */
export async function unavailableTemplates(): Promise<ReadonlySet<string>> {
  const index = await refreshTemplateIndex();
  const lacking = STARTED_TEMPLATES.filter(
    ({ files, starterVersion }) => !files.every((ext) => index?.has(contentKey(ext, starterVersion))),
  );
  return new Set(lacking.map(({ id }) => id));
}

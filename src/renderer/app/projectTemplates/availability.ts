import { projectTemplate, STARTED_TEMPLATES } from '../../../shared/projectTemplates';
import { contentKey, starterContent, templateIndex } from './templateContent';

/** Gets the starter files while the user still looks for a place. */
export function prefetchTemplate(templateId: string): void {
  const template = projectTemplate(templateId);
  for (const ext of template?.files ?? []) void starterContent(ext, template?.starterVersion);
}

/** The ids of those that need a starter file which the service lacks. */
export async function unavailableTemplates(): Promise<ReadonlySet<string>> {
  const index = await templateIndex();
  const lacking = STARTED_TEMPLATES.filter(
    ({ files, starterVersion }) => !files.every((ext) => index?.has(contentKey(ext, starterVersion))),
  );
  return new Set(lacking.map(({ id }) => id));
}

import { PROJECT_TEMPLATES, projectTemplate } from '../../../shared/projectTemplates';
import { contentKey, starterContent, templateIndex } from './templateContent';

/** Gets the starter files while the user still looks for a place. */
export function prefetchTemplate(templateId: string): void {
  const template = projectTemplate(templateId);
  for (const ext of template?.files ?? []) void starterContent(ext, template?.starterVersion);
}

/** The ids of those for a certain program version, as long as the service lacks a file for it. */
export async function unavailableTemplates(): Promise<ReadonlySet<string>> {
  const index = await templateIndex();
  const lacking = PROJECT_TEMPLATES.filter(
    ({ files, starterVersion }) =>
      starterVersion !== undefined && !files.every((ext) => index?.has(contentKey(ext, starterVersion))),
  );
  return new Set(lacking.map(({ id }) => id));
}

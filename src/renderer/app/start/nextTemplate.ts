import { PROJECT_TEMPLATES } from '../../../shared/projectTemplates';

/**
 * Returns the template that an arrow key selects. Skips unavailable templates and wraps around at the ends.
 */
export function nextTemplate(selected: string, step: 1 | -1, unavailable: ReadonlySet<string>): string {
  const ids = PROJECT_TEMPLATES.map(({ id }) => id).filter((id) => id === selected || !unavailable.has(id));
  const at = ids.indexOf(selected) + step;
  return ids.at(at % ids.length) ?? selected;
}

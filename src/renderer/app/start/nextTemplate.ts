import { PROJECT_TEMPLATES } from '../../../shared/projectTemplates';

/** The template that an arrow key leads to: around the ends, and past those that can't be had. */
export function nextTemplate(selected: string, step: 1 | -1, unavailable: ReadonlySet<string>): string {
  const ids = PROJECT_TEMPLATES.map(({ id }) => id).filter((id) => id === selected || !unavailable.has(id));
  const at = ids.indexOf(selected) + step;
  return ids.at(at % ids.length) ?? selected;
}

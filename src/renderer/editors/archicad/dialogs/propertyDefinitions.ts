import { type PropertyDefinition, propertiesIn } from '../../../../shared/cad/archicad/answers/properties';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { readArchicad } from '../archicadReads';

/**
 * Returns the custom properties of the project, sorted by group and name, or null if Archicad does not
 * respond.
 */
export async function readPropertyDefinitions(path: string): Promise<readonly PropertyDefinition[] | null> {
  const response = await readArchicad(path, 'GetAllProperties', { propertyTypes: ['Custom'] });
  return (
    response &&
    propertiesIn(response).toSorted((a, b) => a.group.localeCompare(b.group) || a.name.localeCompare(b.name))
  );
}

/** Returns all groups, including newly created ones without properties. */
export const propertyGroups = (
  properties: readonly PropertyDefinition[],
  created: readonly string[],
): readonly string[] => [...new Set([...properties.map(({ group }) => group), ...created])].sort();

export interface NewProperty {
  readonly kind: 'property' | 'group';
  readonly name: string;
  readonly group: string;
  readonly type: string;
}

/** Returns null while a required value is missing. */
export function creationOf(form: NewProperty, groups: readonly string[]): ArchicadOp | null {
  const name = form.name.trim();
  if (name === '') return null;
  if (form.kind === 'group') return { op: 'ac.prop.groupCreate', name };
  const { type, group } = form;
  if (!groups.includes(group)) return null;
  return { op: 'ac.prop.create', name, description: '', type, group, isEditable: true };
}

import type { RhinoCatalog, RhinoObject } from '../../../../shared/cad/rhino/document';
import type { RhinoDocState } from '../editorTypes';

/**
 * Returns the objects that get another colour from their layer, with the new colour. Rhino only reports that
 * the layer has changed.
 */
export function recoloredObjects(
  { objects, catalog }: Pick<RhinoDocState, 'objects' | 'catalog'>,
  next: RhinoCatalog,
): readonly RhinoObject[] {
  const before = new Map(catalog?.layers.map(({ id, color }) => [id, String(color)]));
  const changed = next.layers.filter(({ id, color }) => (before.get(id) ?? String(color)) !== String(color));
  if (changed.length === 0) return [];
  const colors = new Map(changed.map(({ id, color }) => [id, color]));
  return [...objects.values()].flatMap((object) => {
    const color = object.color_source === 'ColorFromLayer' && colors.get(object.layer ?? '');
    return color ? [{ ...object, color }] : [];
  });
}

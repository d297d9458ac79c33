import type {
  RhinoObjectDetails,
  RhinoPoint,
  RhinoSnapKind,
  RhinoSnapPoints,
  RhinoSource,
} from '../../../shared/cad/rhino/document';
import type { RhinoOpsResult } from '../../../shared/cad/rhino/operations';
import { fieldsOf, numberOr, recordsOf, textOr } from '../../../shared/read';
import { rhinoPointOf } from './document';

type Fields = Readonly<Record<string, unknown>>;
type Attributes = RhinoObjectDetails['attributes'];

/**
 * Returns a response whose objects are safe to use, as in `records.ts`. Objects without an id are left out.
 */
export async function withObjects<Thing>(
  asked: Promise<RhinoOpsResult>,
  thingOf: (record: Fields & { readonly id: string }) => Thing,
): Promise<RhinoOpsResult<{ readonly objects: readonly Thing[] }>> {
  const answer = await asked;
  if (answer.status !== 'ok') return answer;
  const named = recordsOf(fieldsOf(answer.result).objects).flatMap((record) =>
    typeof record.id === 'string' ? [{ ...record, id: record.id }] : [],
  );
  return { status: 'ok', result: { objects: named.map(thingOf) } };
}

export function detailsOf(record: Fields & { readonly id: string }): RhinoObjectDetails {
  const given = fieldsOf(record.attributes);
  const source = <Other extends string>(name: keyof Attributes, ...others: readonly Other[]) =>
    ['layer', 'parent', 'object', ...others].find((known) => known === given[name]) as
      | RhinoSource
      | Other
      | undefined;
  const color = (name: keyof Attributes) => rhinoPointOf(given[name]);
  return {
    id: record.id,
    report: textOr(record.report, ''),
    attributes: {
      color_source: source('color_source', 'material') ?? 'layer',
      object_color: color('object_color'),
      display_mode: textOr(given.display_mode, null),
      linetype_source: source('linetype_source') ?? 'layer',
      linetype: numberOr(given.linetype, -1),
      linetype_scale: numberOr(given.linetype_scale, 1),
      plot_color_source: source('plot_color_source', 'display') ?? 'layer',
      plot_color: color('plot_color'),
      plot_weight_source: source('plot_weight_source') ?? 'layer',
      plot_weight: numberOr(given.plot_weight, 0),
      section_source: source('section_source', 'sectioner') ?? 'layer',
      url: textOr(given.url, ''),
      custom_mesh: given.custom_mesh === true,
      casts_shadows: given.casts_shadows !== false,
      receives_shadows: given.receives_shadows !== false,
      wire_density: numberOr(given.wire_density, 1),
      material_source: source('material_source') ?? 'layer',
      render_material: textOr(given.render_material, null),
      layer_material_name: textOr(given.layer_material_name, null),
    },
  };
}

export const snapPointsOf = ({ id, points }: Fields & { readonly id: string }): RhinoSnapPoints => ({
  id,
  points: recordsOf(points).flatMap(({ kind, p }): { kind: RhinoSnapKind; p: RhinoPoint }[] =>
    // The cast is safe, because unknown kinds are shown by their name.
    typeof kind === 'string' && Array.isArray(p) ? [{ kind: kind as RhinoSnapKind, p: rhinoPointOf(p) }] : [],
  ),
});

import type {
  RhinoCatalog,
  RhinoColor,
  RhinoLayer,
  RhinoObject,
  RhinoPoint,
} from '../../../shared/cad/rhino/document';
import type { RhinoCommandState } from '../../../shared/cad/rhino/link';
import { fieldsOf, itemsOf, numberOr, recordsOf, textOr, textsOf } from '../../../shared/read';

/*
 * Functions that make responses of Rhino's plugin safe to use. Missing fields get a neutral default, and
 * records without an id are left out.
 */

type Fields = Readonly<Record<string, unknown>>;

const named = (value: unknown): readonly (Fields & { readonly id: string })[] =>
  recordsOf(value).flatMap((record) => (typeof record.id === 'string' ? [{ ...record, id: record.id }] : []));

/** Keeps the position of each value: anything that isn't a number becomes 0. */
const numbersIn = (value: unknown): readonly number[] => itemsOf(value).map((number) => numberOr(number, 0));

export function rhinoPointOf(value: unknown): RhinoPoint {
  const [x = 0, y = 0, z = 0] = numbersIn(value);
  return [x, y, z];
}

const colorOf = (value: unknown): RhinoColor => rhinoPointOf(value);

/** A document as listed by the Rhino that has it open. */
export interface RhinoDocument {
  readonly path: string;
  /** Identifies the document within its Rhino. */
  readonly serial: number | null;
  /** Differs each time the document is opened. */
  readonly session: string | null;
  readonly revision: string | null;
  /** Number of changes in this session. */
  readonly counter: number;
  readonly modified: boolean;
  readonly saves: number;
}

export function rhinoDocumentOf(record: Fields): RhinoDocument {
  return {
    path: textOr(record.path, ''),
    serial: numberOr(record.serial, null),
    session: textOr(record.session, null),
    revision: textOr(record.revision, null),
    counter: numberOr(record.counter, 0),
    modified: record.modified === true,
    saves: numberOr(record.saves, 0),
  };
}

/** Reads the state of the running command from a status or an event. */
export function rhinoCommandOf({ active, depth, name, prompt, dialog }: Fields): RhinoCommandState {
  return {
    active: active === true,
    depth: numberOr(depth, 0),
    name: textOr(name, null),
    prompt: textOr(prompt, ''),
    dialog: dialog === true,
  };
}

export function rhinoObjectsOf(value: unknown): readonly RhinoObject[] {
  return named(value).map((record) => {
    const { bounds, user_text } = record;
    return {
      id: record.id,
      type: textOr(record.type, 'Object'),
      description: textOr(record.description, ''),
      name: textOr(record.name, ''),
      layer: textOr(record.layer, null),
      layer_path: textOr(record.layer_path, null),
      color: colorOf(record.color),
      color_source: textOr(record.color_source, ''),
      material_index: numberOr(record.material_index, -1),
      material_source: textOr(record.material_source, ''),
      hidden: record.hidden === true,
      locked: record.locked === true,
      groups: numbersIn(record.groups),
      geometry_crc: numberOr(record.geometry_crc, 0),
      attributes_crc: numberOr(record.attributes_crc, 0),
      block: textOr(record.block, null),
      bounds: Array.isArray(bounds) ? [rhinoPointOf(bounds[0]), rhinoPointOf(bounds[1])] : null,
      user_text: Object.fromEntries(
        Object.entries(fieldsOf(user_text)).filter((pair): pair is [string, string] => {
          return typeof pair[1] === 'string';
        }),
      ),
    };
  });
}

const layerOf = (record: Fields & { readonly id: string }, index: number): RhinoLayer => ({
  // Keeps additional fields that only a running Rhino sends, because the panels use them.
  ...record,
  id: record.id,
  index: numberOr(record.index, index),
  name: textOr(record.name, ''),
  path: textOr(record.path, textOr(record.name, '')),
  parent: textOr(record.parent, null),
  color: colorOf(record.color),
  visible: record.visible !== false,
  locked: record.locked === true,
  current: record.current === true,
});

export function rhinoCatalogOf(reply: unknown): RhinoCatalog {
  const catalog = fieldsOf(reply);
  const choices = (value: unknown) => named(value).map(({ id, name }) => ({ id, name: textOr(name, '') }));
  return {
    document: numberOr(catalog.document, null),
    path: textOr(catalog.path, ''),
    title: textOr(catalog.title, ''),
    revision: textOr(catalog.revision, null),
    counter: numberOr(catalog.counter, 0),
    session: textOr(catalog.session, null),
    units: textOr(catalog.units, 'None'),
    unit_scale_m: numberOr(catalog.unit_scale_m, 1),
    tolerance: numberOr(catalog.tolerance, 0.001),
    angle_tolerance_deg: numberOr(catalog.angle_tolerance_deg, 1),
    layers: named(catalog.layers).map(layerOf),
    materials: named(catalog.materials).map((record, index) => ({
      id: record.id,
      index: numberOr(record.index, index),
      name: textOr(record.name, ''),
      color: colorOf(record.color),
      transparency: numberOr(record.transparency, 0),
    })),
    blocks: named(catalog.blocks).map((record) => ({
      id: record.id,
      name: textOr(record.name, ''),
      description: textOr(record.description, ''),
      objects: numberOr(record.objects, 0),
      instances: numberOr(record.instances, 0),
    })),
    groups: itemsOf(catalog.groups),
    named_views: textsOf(catalog.named_views),
    views: itemsOf(catalog.views),
    display_modes: choices(catalog.display_modes),
    linetypes: recordsOf(catalog.linetypes).map(({ index, name }, place) => ({
      index: numberOr(index, place),
      name: textOr(name, ''),
    })),
    render_materials: named(catalog.render_materials).map(({ id, name, color }) => ({
      id,
      name: textOr(name, ''),
      color: colorOf(color),
    })),
    // The list of commands is only present if it was requested.
    ...(Array.isArray(catalog.commands) && { commands: textsOf(catalog.commands) }),
  };
}

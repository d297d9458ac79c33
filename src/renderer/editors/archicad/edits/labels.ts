import type { GeometryCommand } from '../../../../shared/cad/archicad/operations';
import { chordText } from '../../../kit/commands/command';
import { countLabel } from '../../../kit/text/text';
import { lengthText } from '../../../kit/text/typedNumber';
import type { EditSpecOf, EditStep } from '../editorTypes';

const ELEMENT_TYPE_LABELS: Readonly<Record<string, string>> = {
  Hatch: 'Fill',
  PolyLine: 'Polyline',
  CurtainWall: 'Curtain Wall',
  LevelDimension: 'Level Dim.',
  RadialDimension: 'Radial Dim.',
  AngleDimension: 'Angle Dim.',
};

export const elementTypeLabel = (type: string): string => ELEMENT_TYPE_LABELS[type] ?? type;

export const modifyLabel = (elementType: string): string => `Change ${elementTypeLabel(elementType)}`;

const GEOMETRY_COMMAND_LABELS: Readonly<Record<GeometryCommand['command'], string>> = {
  split: 'Split',
  adjust: 'Adjust',
  intersect: 'Intersect',
  fillet: 'Fillet',
  chamfer: 'Chamfer',
  offsetEdge: 'Offset edge',
  resize: 'Resize',
  trim: 'Trim',
  setGeometry: 'Reshape',
  wallNode: 'Insert a node',
  stretch: 'Stretch',
};

/** Returns the name of an edit for undo, messages and the list of held edits. */
export function editLabel(spec: EditStep, ids: readonly string[]): string {
  // Mirroring always uses its default label, even if the edit has one of its own.
  const own = spec.op === 'ac.mirror' ? undefined : spec.label;
  return own ?? usualLabel(spec, ids);
}

function usualLabel(spec: EditStep, ids: readonly string[]): string {
  const elements = ids.length === 1 ? 'element' : countLabel(ids.length, 'element');
  const copied = (verb: string, copy?: boolean) => `${verb} ${copy ? 'a copy of ' : ''}${elements}`;
  switch (spec.op) {
    case 'ac.move': {
      const [dx, dy, dz] = spec.by;
      const isElevated = dx === 0 && dy === 0 && dz !== 0;
      return isElevated ? `Elevate ${elements} by ${lengthText(dz)}` : copied('Drag', spec.copy);
    }
    case 'ac.rotate':
      return copied('Rotate', spec.copy);
    case 'ac.mirror':
      return copied('Mirror', spec.copy);
    case 'ac.multiply':
      return `Multiply ${elements} ×${spec.count}`;
    case 'ac.delete':
    case 'ac.group':
    case 'ac.lock':
    case 'ac.unlock':
    case 'ac.reserve':
    case 'ac.release':
      return `${capitalized(spec.op.slice(3))} ${elements}`;
    case 'ac.header':
      return headerLabel(spec.set, elements);
    case 'modify': {
      const [type, ...others] = Object.keys(spec.fields);
      return type && others.length === 0 ? modifyLabel(type) : `Change ${elements}`;
    }
    case 'ac.property':
      return `Set ${spec.named ?? 'a property'} of ${elements}`;
    case 'ac.classification':
      if (!spec.itemId) return `Unclassify ${elements}`;
      return `Classify ${elements}${spec.named ? ` as ${spec.named}` : ''}`;
    case 'ac.category': {
      const words = spec.type.replace(/([a-z])([A-Z])/g, '$1 $2').toLowerCase();
      return `Set ${words}${spec.named ? ` to ${spec.named}` : ''} of ${elements}`;
    }
    case 'ac.gdl':
      return `Set ${spec.params.map(({ name }) => name).join(', ')} of ${elements}`;
    case 'ac.marker':
      return `Set the marker of ${elements}`;
    case 'ac.libPart':
      return `Change the library part of ${elements}`;
    case 'ac.favorite':
      return `Apply Favorite “${spec.favorite}” to ${elements}`;
    case 'ac.ungroup':
      return spec.groupIds.length === 1 ? 'Ungroup' : `Ungroup ${countLabel(spec.groupIds.length, 'group')}`;
    case 'ac.nav.rename':
      return spec.before?.name ? `Rename “${spec.before.name}”` : 'Rename a view';
    case 'ac.nav.delete':
      return spec.itemIds.length === 1
        ? 'Delete a view'
        : `Delete ${countLabel(spec.itemIds.length, 'view')}`;
    case 'ac.nav.clone':
      return 'Clone to the View Map';
    case 'batch': {
      const [only, ...others] = spec.specs;
      return only && others.length === 0 ? editLabel(only, ids) : `Change the settings of ${elements}`;
    }
    case 'ac.geom':
      return `${GEOMETRY_COMMAND_LABELS[spec.command]} ${elements}`;
    default:
      return `Change ${elements}`;
  }
}

function headerLabel(
  { layerIndex, floorIndex, id, drawIndex }: EditSpecOf<'ac.header'>['set'],
  elements: string,
): string {
  if (layerIndex !== undefined) return `Move ${elements} to another layer`;
  if (floorIndex !== undefined) return `Move ${elements} to another story`;
  if (id === '') return `Remove the ID of ${elements}`;
  if (id !== undefined) return `Rename ${elements} to ${id}`;
  return drawIndex === undefined ? `Change ${elements}` : `Change the display order of ${elements}`;
}

function capitalized(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}

/** Returns the label without its elements, such as "Drag" or "Rotate a Copy", for menus and messages. */
export function shortUndoLabel(label: string): string {
  const copied = /^(Drag|Rotate|Mirror) a copy of /.exec(label);
  if (copied) return `${copied[1]} a Copy`;
  return label
    .replace(/ (?:(?:an?|\d+) )?elements?\b/, '')
    .replace(/ ×\d+$/, '')
    .replace(/ (?:of|to)$/, '')
    .trim();
}

/** Returns the end of a sentence about steps that only Archicad can undo. */
export const archicadUndoCan = (): string => `Archicad's own Undo (${chordText('Mod+Z')} in Archicad) can`;

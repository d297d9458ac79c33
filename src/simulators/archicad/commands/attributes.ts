import { REFUSED, Refusal } from '../Archicad';
import type { Attribute } from '../attributes';
import type { Project } from '../Project';
import { type Fields, guidOf, newGuid, recordOf, textOf } from '../values';
import { type Command, type Commands, carryOut, each } from './command';

function listed(project: Project, attributeType: unknown): readonly Attribute[] {
  const list = project.attributes.get(textOf(attributeType));
  if (!list) throw new Refusal(REFUSED, `There is no attribute type "${textOf(attributeType)}"`);
  return list;
}

const full = ({ guid, index, name, fields }: Attribute): Fields => ({
  attributeId: { guid },
  index,
  name,
  ...fields,
});

/**
 * Returns a command that reads attributes by their ids. Each result is a record with the attribute under
 * `entryName`.
 */
const reader =
  (type: string, list: string, entryName: string): Command =>
  ({ project }, { attributeIds, attributes }) => ({
    [list]: each(attributeIds ?? attributes, (entry) => {
      const attribute = listed(project, type).find(({ guid }) => guid === guidOf(recordOf(entry)));
      if (!attribute) throw new Refusal(REFUSED, `There is no such attribute of type ${type}`);
      return { [entryName]: full(attribute) };
    }),
  });

export const attributeReads: Commands = {
  GetAttributesByType: ({ project }, { attributeType }) => ({
    attributes: listed(project, attributeType).map(({ guid, index, name }) => ({
      attributeId: { guid },
      index,
      name,
    })),
  }),
  GetFills: reader('Fill', 'fills', 'fill'),
  GetComposites: reader('Composite', 'composites', 'composite'),
  GetLines: reader('Line', 'lines', 'line'),
  GetProfiles: reader('Profile', 'profiles', 'profile'),
  GetSurfaces: reader('Surface', 'surfaces', 'surface'),
  GetBuildingMaterials: reader('BuildingMaterial', 'buildingMaterials', 'buildingMaterial'),
  GetZoneCategories: reader('ZoneCategory', 'zoneCategories', 'zoneCategory'),
  GetPenTables: reader('PenTable', 'penTables', 'penTable'),
  GetLayerCombinations: reader('LayerCombination', 'layerCombinations', 'layerCombination'),
};

/**
 * Returns a command that creates attributes, or changes existing ones. An existing attribute is found by its
 * index if the request has one, otherwise by its name.
 */
const creator =
  (type: string, list: string): Command =>
  ({ project }, parameters) => ({
    attributeIds: each(parameters[list], ({ attributeId: _unused, index, name, ...fields }) => {
      const all = listed(project, type);
      const withName = all.find((attribute) => attribute.name === name);
      const old = index === undefined ? withName : all.find((each) => String(each.index) === String(index));
      if (withName && (withName !== old || parameters.overwriteExisting !== true)) {
        throw new Refusal(REFUSED, `There is a ${type} “${textOf(name)}” already`);
      }
      if (!old && index !== undefined) throw new Refusal(REFUSED, `There is no ${type} ${String(index)}`);
      const made = {
        guid: old?.guid ?? newGuid(),
        index: old?.index ?? Math.max(0, ...all.map((attribute) => attribute.index)) + 1,
        name: textOf(name, old?.name),
        fields: { ...all[0]?.fields, ...old?.fields, ...fields },
      };
      store(project, type, old ? all.map((other) => (other === old ? made : other)) : [...all, made]);
      return { attributeId: { guid: made.guid } };
    }),
  });

function store(project: Project, type: string, attributes: readonly Attribute[]): void {
  project.attributes = new Map([...project.attributes, [type, attributes]]);
}

export const attributeEdits: Commands = {
  CreateZoneCategories: creator('ZoneCategory', 'zoneCategoryDataArray'),
  CreateBuildingMaterials: creator('BuildingMaterial', 'buildingMaterialDataArray'),
  CreateSurfaces: creator('Surface', 'surfaceDataArray'),
  DeleteAttributes: ({ project }, { attributesToDelete }) =>
    carryOut(attributesToDelete, ({ attributeType, attributeId }) => {
      const type = textOf(attributeType);
      const guid = guidOf(attributeId);
      const kept = listed(project, type).filter((attribute) => attribute.guid !== guid);
      if (kept.length === listed(project, type).length)
        throw new Refusal(REFUSED, `There is no such ${type}`);
      store(project, type, kept);
    }),
};

const official = (type: string): Command =>
  reader(type, 'attributes', `${type[0]?.toLowerCase()}${type.slice(1)}Attribute`);

export const officialAttributeReads: Commands = {
  GetAttributesByType: ({ project }, { attributeType }) => ({
    attributeIds: listed(project, attributeType).map(({ guid }) => ({ attributeId: { guid } })),
  }),
  GetActivePenTables: ({ project }) => {
    const [model, layout] = listed(project, 'PenTable');
    return {
      modelViewPenTableId: { attributeId: { guid: model?.guid } },
      layoutBookPenTableId: { attributeId: { guid: layout?.guid } },
    };
  },
  GetPenTableAttributes: official('PenTable'),
  GetFillAttributes: official('Fill'),
  GetBuildingMaterialAttributes: official('BuildingMaterial'),
  GetCompositeAttributes: official('Composite'),
  GetZoneCategoryAttributes: official('ZoneCategory'),
  GetLayerAttributes: official('Layer'),
  GetSurfaceAttributes: official('Surface'),
  GetLineAttributes: official('Line'),
  GetProfileAttributes: official('Profile'),
};

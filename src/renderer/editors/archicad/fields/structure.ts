import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { PlanElement } from '../../../../shared/cad/plan';
import type { FieldContext, InfoField } from '../editorTypes';
import { structurePayload } from '../tools/creating/payloads';
import { STRUCTURE_PREFIX, STRUCTURE_TYPES, type StructureType, structureChoices } from './choices';
import { modifies, modifiesEach } from './edits';

type Details = Readonly<Record<string, unknown>> | undefined;

export const COMPOSITE_THICKNESS =
  'Its thickness comes from the composite. Pick Basic under Structure to type one.';

export function structureTypeOf(element: PlanElement, details: Details): StructureType | undefined {
  const reported = STRUCTURE_TYPES.find(({ value }) => value === details?.structureType)?.value;
  const known = reported ?? element.wall?.structure ?? element.slab?.structure;
  if (known) return known;
  if (element.composite) return 'Composite';
  if (element.profile) return 'Profile';
  return element.material ? 'Basic' : undefined;
}

/** Returns the structure of an element in the format of the choices. */
function structureAttributeOf(element: PlanElement, details: Details): string | undefined {
  const type = structureTypeOf(element, details) ?? 'Basic';
  const guid = {
    Composite: () => guidOf(details?.compositeId) ?? element.composite,
    Profile: () => guidOf(details?.profileId) ?? element.profile,
    Basic: () => guidOf(details?.buildingMaterialId) ?? element.material,
  }[type]();
  return guid && `${STRUCTURE_PREFIX[type]}:${guid}`;
}

/** Returns null if the elements differ or the structure is unknown. */
function sharedStructureType({ elements, details }: FieldContext): StructureType | null {
  const types = new Set(elements.map((element) => structureTypeOf(element, details.get(element.guid))));
  const [type] = types;
  return types.size === 1 && type ? type : null;
}

export function structureFields(elementType: string): readonly InfoField[] {
  return [
    {
      key: 'structureType',
      label: 'Structure',
      kind: 'select',
      info: true,
      inject: false,
      options: ({ plan }) =>
        STRUCTURE_TYPES.filter(({ value }) => structureChoices(plan, elementType, value).length > 0),
      read: (details, element) => structureTypeOf(element, details),
      edit(type, value, context) {
        const { plan, elements, details } = context;
        const hasType = (element: PlanElement) =>
          structureTypeOf(element, details.get(element.guid)) === value;
        const sameType = elements.find(hasType);
        const chosenType = STRUCTURE_TYPES.find((known) => known.value === value)?.value;
        const choice =
          (sameType && structureAttributeOf(sameType, details.get(sameType.guid))) ??
          structureChoices(plan, elementType, chosenType)[0]?.value;
        const fields = choice === undefined ? null : structurePayload(choice);
        // Elements that have this type already keep their own material, composite or profile.
        const change = modifiesEach((_, element) => (hasType(element) ? null : fields));
        return change(type, value, context);
      },
    },
    {
      key: 'structureId',
      label: 'Structure Attribute',
      kind: 'select',
      info: true,
      options(context) {
        const type = sharedStructureType(context);
        return type ? structureChoices(context.plan, elementType, type) : [];
      },
      read: (details, element) => structureAttributeOf(element, details),
      edit: modifies(structurePayload),
      blocked: (context) =>
        sharedStructureType(context)
          ? null
          : 'These elements differ in structure: choose one under Structure first.',
    },
  ];
}

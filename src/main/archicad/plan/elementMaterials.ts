import type { PlanAttributes } from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import { recordsOf, textOr } from '../../../shared/read';
import { elementsOf } from '../bridge';
import { askInBatches, ignoreFailure, type PlanCommandClient } from './client';
import type { PlanRecord } from './elements';

type Fields = Readonly<Record<string, unknown>>;

const AT_ONCE = 250;
const PROPERTIES = ['SurfaceAndMaterials_ComponentBuildingMaterialName', 'Construction_CompositeName'];

/**
 * Determines what elements are made of if the add-on doesn't provide their details. Archicad only returns the
 * names of materials, in properties of the element and its parts.
 */
export async function readElementMaterials(
  client: PlanCommandClient,
  elements: ReadonlyMap<string, PlanRecord>,
  guids: readonly string[],
  attributes: Pick<PlanAttributes, 'materials' | 'composites'>,
  warnings: string[],
): Promise<void> {
  const records = guids.flatMap((guid) => elements.get(guid) ?? []);
  const materials = new Map(attributes.materials.map(({ name, guid }) => [name, guid]));
  const composites = new Map(attributes.composites.map(({ name, guid }) => [name, guid]));

  await ignoreFailure(
    async () => {
      const [material, composite] = await propertyIds(client);
      if (composite) {
        const ask = async (batch: readonly PlanRecord[]) =>
          (
            await client.official('GetPropertyValuesOfElements', {
              elements: elementsOf(batch.map(({ guid }) => guid)),
              properties: [composite],
            })
          ).propertyValuesForElements;
        await askInBatches(records, AT_ONCE, ask, (record, answer) => {
          record.composite = composites.get(propertyValue(answer)) ?? record.composite;
        });
      }
      if (!material) {
        warnings.push('No building-material property: walls are drawn with a plain cut fill.');
        return;
      }
      const parts = await firstComponents(client, records);
      const ask = async (batch: readonly ElementPart[]) =>
        (
          await client.official('GetPropertyValuesOfElementComponents', {
            elementComponents: batch.map(({ component }) => component),
            properties: [material],
          })
        ).propertyValuesForElementComponents;
      await askInBatches(parts, AT_ONCE, ask, ({ record }, answer) => {
        record.material ??= materials.get(propertyValue(answer));
      });
    },
    (message) => warnings.push(`Wall materials unavailable: ${message}`),
  );
}

/** Returns the ids of the properties in the format that the commands expect, in the order of `PROPERTIES`. */
async function propertyIds(client: PlanCommandClient): Promise<readonly (Fields | undefined)[]> {
  const { properties } = await client.official('GetPropertyIds', {
    properties: PROPERTIES.map((nonLocalizedName) => ({ type: 'BuiltIn', nonLocalizedName })),
  });
  return PROPERTIES.map((_name, index) => {
    const found: unknown = Array.isArray(properties) ? properties[index] : undefined;
    return isRecord(found) && isRecord(found.propertyId) ? { propertyId: found.propertyId } : undefined;
  });
}

function propertyValue(answer: Fields | null): string {
  const first = recordsOf(answer?.propertyValues)[0]?.propertyValue;
  return isRecord(first) ? textOr(first.value, '') : '';
}

interface ElementPart {
  readonly record: PlanRecord;
  readonly component: Fields;
}

async function firstComponents(
  client: PlanCommandClient,
  records: readonly PlanRecord[],
): Promise<readonly ElementPart[]> {
  const found: ElementPart[] = [];
  const ask = async (batch: readonly PlanRecord[]) =>
    (
      await client.official('GetComponentsOfElements', {
        elements: elementsOf(batch.map(({ guid }) => guid)),
      })
    ).componentsOfElements;
  await askInBatches(records, AT_ONCE, ask, (record, answer) => {
    const component = recordsOf(answer?.elementComponents).find((part) => part.elementComponentId);
    if (component) found.push({ record, component });
  });
  return found;
}

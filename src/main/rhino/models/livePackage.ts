import type { RhinoObject, RhinoPackage } from '../../../shared/cad/rhino/document';
import { fieldsOf, numberOr } from '../../../shared/read';
import { rhinoCatalogOf, rhinoObjectsOf } from '../answers/document';
import { type RhinoBridge, type RhinoHolder, rhinoRequest } from '../bridge';
import type { AskRhino } from './waitUntilFree';

const PAGE = 2000;
const TRIES = 3;

/** Reads a document from the Rhino that has it open. */
export async function readLivePackage(
  { inRhino }: Pick<RhinoBridge, 'inRhino'>,
  document: string,
  ask: AskRhino = (step) => step(),
): Promise<Omit<RhinoPackage, 'revision'>> {
  const read = async (route: string, body: object) => {
    const options = { body: { ...body, document } };
    const request = ({ port }: RhinoHolder) => rhinoRequest(port, 'POST', route, options);
    return fieldsOf(await ask(() => inRhino(document, request, 'normal', 'reading the model')));
  };

  /**
   * Returns null if objects may be missing. Pages are counted from the start, so a deletion moves later
   * objects to an earlier page.
   */
  const readObjects = async (): Promise<readonly RhinoObject[] | null> => {
    const objects: RhinoObject[] = [];
    let offset = 0;
    let first = 0;
    for (;;) {
      const reply = await read('objects', { offset, limit: PAGE });
      const page = Array.isArray(reply.objects) ? reply.objects : [];
      const total = numberOr(reply.total, 0);
      if (offset === 0) first = total;
      objects.push(...rhinoObjectsOf(page));
      offset += page.length;
      if (total < first) return null;
      if (page.length === 0 || offset >= total) return objects;
    }
  };

  const catalog = rhinoCatalogOf(await read('catalog', { commands: true }));
  for (let tries = 1; tries <= TRIES; tries += 1) {
    const objects = await readObjects();
    if (objects) return { tier: 'live', catalog, objects };
  }
  throw new Error('its objects change faster than they can be read');
}

import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { ArchicadSurface, SurfaceTexture } from '../../../../shared/cad/archicad/surfaces';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, itemsOf, numberOr, recordsOf, textOr } from '../../../../shared/read';
import { elementsOf, officialCall, tapirCall } from '../../bridge';
import { gdlValueOf } from './gdl/values';
import { type IfcSurfaceStyles, readIfcSurfaceStyles } from './ifcSurfaceStyles';
import type { Library } from './libraries/libraries';
import type { ObjectPart } from './objectTextures';
import { type AddOnCall, type PaintedFace, readPaintedFaces } from './paintedFaces';

/** Everything that has to be read from Archicad about a project's surfaces. */
export interface SurfaceSource {
  readonly surfaces: readonly ArchicadSurface[];
  readonly libraries: readonly Library[];
  /** Path of Archicad's program for unpacking libraries, or null. */
  readonly converter: string | null;
  /**
   * Names of the surfaces that the model uses. Null if they are unknown, so that all surfaces may be used.
   */
  readonly used: ReadonlySet<string> | null;
  readonly objects: readonly ObjectPart[];
  readonly faces: readonly PaintedFace[];
}

const COMMAND_MS = 60_000;
const SURFACES_A_CALL = 200;
const MAX_OBJECTS = 2000;
const OBJECTS_A_CALL = 40;

/**
 * Reads the surfaces right after the model was exported. The caller must hold the port's lock. Rejects only
 * if the surfaces can't be listed.
 */
export async function readSurfaceSource(
  port: number,
  ifcPath: string,
  platform: NodeJS.Platform,
): Promise<SurfaceSource> {
  const call: AddOnCall = (name, parameters) =>
    tapirCall(port, name, parameters, COMMAND_MS, 'the Archicad plugin reported an error');

  const { attributes } = await call('GetAttributesByType', { attributeType: 'Surface' });
  const names = new Map<string, string>();
  for (const { attributeId, name } of recordsOf(attributes)) {
    const guid = guidOf(attributeId);
    if (guid !== null) names.set(guid, textOr(name, ''));
  }
  const surfaces = await readSurfaces(call, recordsOf(attributes));

  const nothing = { libraries: [], archicadLocation: '' };
  const { libraries } = await call('GetLibraries').catch(() => nothing);
  const { archicadLocation } = await call('GetArchicadLocation').catch(() => nothing);
  const ifc = await orNone('IFC styles not read', null, () =>
    readIfcSurfaceStyles(ifcPath, new Set(surfaces.map(({ name }) => name))),
  );
  const objects = await orNone('object parameters not read', [], () =>
    ifc && ifc.objects.size > 0 ? readObjectParts(call, port, ifc.objects) : [],
  );
  const faces = await orNone('painted faces not read', [], () => readPaintedFaces(call, names));
  const painted = faces.flatMap(({ planes }) => planes.map(({ surface }) => surface));
  return {
    surfaces,
    objects,
    faces,
    libraries: recordsOf(libraries).flatMap(({ name, path, type, available }) =>
      available === false || textOr(path, '') === ''
        ? []
        : [{ name: textOr(name, ''), path: textOr(path, ''), type: textOr(type, '') }],
    ),
    converter: converterIn(textOr(archicadLocation, ''), platform),
    used: ifc && new Set([...ifc.styles, ...painted]),
  };
}

async function orNone<Result>(
  failure: string,
  none: Result,
  read: () => Result | Promise<Result>,
): Promise<Result> {
  try {
    return await read();
  } catch (error) {
    console.warn(`[archicad] ${failure}`, error);
    return none;
  }
}

async function readSurfaces(
  call: AddOnCall,
  attributes: readonly Readonly<Record<string, unknown>>[],
): Promise<readonly ArchicadSurface[]> {
  const surfaces: ArchicadSurface[] = [];
  for (let start = 0; start < attributes.length; start += SURFACES_A_CALL) {
    const attributeIds = attributes
      .slice(start, start + SURFACES_A_CALL)
      .map(({ attributeId }) => ({ attributeId }));
    const answer = await call('GetSurfaces', { attributeIds });
    for (const entry of recordsOf(answer.surfaces)) {
      const surface = surfaceOf(isRecord(entry.surface) ? entry.surface : entry);
      if (surface) surfaces.push(surface);
    }
  }
  return surfaces;
}

function surfaceOf(fields: Readonly<Record<string, unknown>>): ArchicadSurface | null {
  const name = textOr(fields.name, '');
  if (name === '') return null;
  const { red, green, blue } = fieldsOf(fields.surfaceColor);
  const texture = textureOf(fieldsOf(fields.texture));
  return {
    name,
    color: [numberOr(red, 0), numberOr(green, 0), numberOr(blue, 0)],
    transparency: Math.min(1, Math.max(0, numberOr(fields.transparency, 0) / 100)),
    ...(texture && { texture }),
  };
}

function textureOf(fields: Readonly<Record<string, unknown>>): SurfaceTexture | null {
  const name = textOr(fields.name, '').trim();
  if (name === '') return null;
  const size = (value: unknown) => (numberOr(value, 0) > 0 ? numberOr(value, 1) : 1);
  const changesColor = ['Surface', 'Diffuse', 'Ambient'].some(
    (kind) => fields[`alphaChannelChanges${kind}Color`] === true,
  );
  const alpha =
    fields.alphaChannelChangesTransparency === true ? 'transparency' : changesColor ? 'color' : 'none';
  return {
    name,
    xSize: size(fields.xSize),
    ySize: size(fields.ySize),
    rotation: (numberOr(fields.rotationAngle, 0) * Math.PI) / 180,
    mirrorX: fields.mirrorX === true,
    mirrorY: fields.mirrorY === true,
    alpha: fields.useAlphaChannel === true ? alpha : 'none',
  };
}

/**
 * Returns the path of the converter. On macOS, Archicad reports the path of its program. On Windows, it
 * reports the path of its program or folder.
 */
function converterIn(location: string, platform: NodeJS.Platform): string | null {
  if (location === '') return null;
  const candidates =
    platform === 'darwin'
      ? [join(location, 'Contents/MacOS/LP_XMLConverter')]
      : platform === 'win32'
        ? [location, dirname(location)].map((folder) => join(folder, 'LP_XMLConverter.exe'))
        : [];
  return candidates.find((candidate) => existsSync(candidate)) ?? null;
}

/** Returns the library parts and parameters of elements with materials that only scripts define. */
async function readObjectParts(
  call: AddOnCall,
  port: number,
  materials: IfcSurfaceStyles['objects'],
): Promise<readonly ObjectPart[]> {
  const guids = [...materials.keys()].slice(0, MAX_OBJECTS);
  const { typesOfElements } = await officialCall(
    port,
    'GetTypesOfElements',
    { elements: elementsOf(guids) },
    COMMAND_MS,
  );
  const objects = recordsOf(typesOfElements).flatMap(({ typeOfElement }) => {
    const { elementType, elementId } = fieldsOf(typeOfElement);
    return (['Object', 'Lamp'].includes(textOr(elementType, '')) && guidOf(elementId)) || [];
  });

  const parts: ObjectPart[] = [];
  for (let start = 0; start < objects.length; start += OBJECTS_A_CALL) {
    const batch = objects.slice(start, start + OBJECTS_A_CALL);
    const elements = elementsOf(batch);
    const { detailsOfElements } = await call('GetDetailsOfElements', {
      elements,
      fields: ['type', 'details'],
    });
    const { gdlParametersOfElements } = await call('GetGDLParametersOfElements', { elements });
    for (const [index, guid] of batch.entries()) {
      const { details } = fieldsOf(itemsOf(detailsOfElements)[index]);
      const libPart = textOr(fieldsOf(fieldsOf(details).libPart).name, '');
      const { parameters } = fieldsOf(itemsOf(gdlParametersOfElements)[index]);
      if (libPart === '' || !Array.isArray(parameters)) continue;
      parts.push({
        guid,
        libPart,
        materials: [...(materials.get(guid) ?? [])],
        parameters: Object.fromEntries(
          recordsOf(parameters).map(({ name, value }) => [textOr(name, ''), gdlValueOf(value)]),
        ),
      });
    }
  }
  return parts;
}

import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { LOOK_LIMITS, type LookShot, type ShotResult } from '../../../../shared/records/look';
import { extensionOf } from '../../../files/paths';
import { statusAt } from '../../../files/statusAt';
import { type FunctionTool, logLine, type ToolServices } from '../tool';
import { toolPath } from '../toolArguments';
import type { ToolCall } from '../toolCall';
import { lookFailure, optionalNumber, parseLookShot } from './parseLookShot';

const EXTENSIONS = ['ifc', 'glb', 'gltf', 'fbx', '3dm', 'pln', 'rvt', 'blend', 'pdf'];
const PNG = 'data:image/png;base64,';
const MAX_STEM_LENGTH = 60;

const NOTE =
  "The pictures follow in shot order (a failed shot has none). The numbers drawn on a picture are the `tag` of its `elements`; `id` is the element's own id (IFC GlobalId, Revit ElementId, Rhino object; the Archicad GUID in a drawing), `guid` the Archicad GUID of a 3D element. Orthographic shots and model drawings give `metres_per_pixel` for measuring on the picture; a drawing shot's `frame.area` is the part shown, in its units. Each picture is saved at its `path`.";

/** Returns images of a model or its drawings for the agent. A page renders them. */
export const lookAtModelTool: FunctionTool<'model' | 'shots' | 'size' | 'refresh'> = async (
  args,
  call,
  services,
) => {
  if (typeof args.model !== 'string' || args.model.trim() === '') {
    throw lookFailure('model is required: the absolute path of the model file');
  }
  const path = await toolPath(args.model, call, services);
  await refuseOtherFiles(path);
  const { minWidth, maxWidth, defaultWidth, aspect } = LOOK_LIMITS;
  const size = optionalNumber(args.size, 'size') ?? defaultWidth;
  const width = Math.round(Math.min(Math.max(size, minWidth), maxWidth));
  const shots = parseShots(args.shots);
  if (call.window.destroyed) throw lookFailure('no Dolva window is open to draw the pictures in');
  logLine(
    `ƒ look_at_model ${path} (${shots.length} ${shots.length === 1 ? 'shot' : 'shots'})`,
    call,
    services,
  );

  const id = randomUUID();
  const result = await services.modelLook.requestModelLook(call.window, {
    id,
    path,
    refresh: args.refresh === true,
    width,
    height: Math.round(width * aspect),
    shots,
  });
  if (!result.ok) return { output: { error: result.error, model: path } };

  const { model, drawings } = result;
  const saved = await savePictures(result.shots, pictureStem(path, id), call, services);
  return {
    output: {
      ...(model && { model }),
      ...(drawings && { drawings }),
      shots: saved.shots,
      note: NOTE,
    },
    images: saved.images,
  };
};

async function refuseOtherFiles(path: string): Promise<void> {
  const extension = extensionOf(path);
  if (!EXTENSIONS.includes(extension)) {
    const supported = EXTENSIONS.map((supportedExtension) => `.${supportedExtension}`).join(', ');
    throw lookFailure(`not a model the viewer opens (.${extension || '?'}); supported: ${supported}`);
  }
  const found = await statusAt(path);
  if (!found) throw lookFailure(`file does not exist: ${path}`);
  if (found.isDirectory()) throw lookFailure(`path is a folder: ${path}`);
  if (!found.isFile()) throw lookFailure(`not a regular file: ${path}`);
}

function parseShots(value: unknown): readonly LookShot[] {
  if (value === undefined || value === null) return [{ view: '3d' }];
  if (!Array.isArray(value)) throw lookFailure('shots must be a list of shot objects');
  if (value.length > LOOK_LIMITS.maxShots) {
    throw lookFailure(`at most ${LOOK_LIMITS.maxShots} shots per call`);
  }
  return value.map(parseLookShot);
}

/** Returns the beginning of the file names for the images of one call. It is different for each call. */
function pictureStem(path: string, id: string): string {
  const name = basename(path, extname(path))
    .replace(/[^A-Za-z0-9._-]+/g, '-')
    .replace(/^[-.]+|-+$/g, '');
  const two = (value: number) => String(value).padStart(2, '0');
  const now = new Date();
  const date = `${now.getFullYear()}${two(now.getMonth() + 1)}${two(now.getDate())}`;
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(two).join('');
  return `${(name || 'model').slice(0, MAX_STEM_LENGTH)}-${date}-${time}-${id.slice(0, 6)}`;
}

async function savePictures(
  shots: readonly ShotResult[],
  stem: string,
  { context }: ToolCall,
  { workspaces, home }: ToolServices,
) {
  const folder = context.chat_id
    ? join(workspaces.chatWorkspacePaths(context.chat_id).intermediate, 'model-views')
    : join(home, 'Dolva', 'model-views');
  await mkdir(folder, { recursive: true });
  const images: string[] = [];
  const records: object[] = [];
  for (const { png, ...shot } of shots) {
    if (!png) {
      records.push(shot);
      continue;
    }
    const base64 = png.startsWith(PNG) ? png.slice(PNG.length) : png;
    const path = join(folder, `${stem}-${shot.shot}.png`);
    await writeFile(path, base64, 'base64');
    images.push(PNG + base64);
    records.push({ ...shot, path });
  }
  return { shots: records, images };
}

import { extname, isAbsolute } from 'node:path';
import { cadFileType, projectProgram } from '../../shared/cad/programs';
import type { Owner } from '../../shared/lifecycle';
import type {
  CaptureRequest,
  PrepareOptions,
  PrepareResult,
  RenderToSave,
  SavedPicture,
} from '../../shared/records/models';
import { answersWithin, FILE_UNREACHABLE } from '../../shell/answering';
import { kindAt } from '../../shell/kindAt';
import type { Archicad } from '../archicad/archicad';
import { PrepareJobs } from '../cad/PrepareJobs';
import type { PrepareProgressListener, PrepareRequest } from '../cad/prepareRequest';
import { documentPaths } from '../handlers/arguments';
import type { Caller, HandlersOf } from '../handlers/handler';
import type { Revit } from '../revit/revit';
import type { Rhino } from '../rhino/rhino';
import { BlenderConversions } from './blender/BlenderConversions';
import type { BlenderFacts } from './blender/findBlender';
import { type PictureFolders, saveModelCapture, saveModelRender } from './savePictures';

/** Prepares files that the 3D views of pages can load, and saves the images taken there. */
export interface Models {
  readonly handlers: HandlersOf<'models'>;
  prepare(path: string, progress: PrepareProgressListener, options: PrepareOptions): Promise<PrepareResult>;
  cancel(path: string): void;
  saveCapture(capture: CaptureRequest): Promise<SavedPicture>;
  saveRender(render: RenderToSave): Promise<SavedPicture>;
}

export interface ModelsNeeds extends BlenderFacts, PictureFolders {
  readonly home: string;
  readonly owner: Owner;
  readonly archicad: Archicad;
  readonly revit: Revit;
  readonly rhino: Rhino;
}

const PASS_THROUGH_MODEL_EXTENSIONS: ReadonlySet<string> = new Set([
  'ifc',
  'glb',
  'gltf',
  'obj',
  'fbx',
  'stl',
]);

export function createModels(facts: ModelsNeeds): Models {
  const { home, archicad, revit, rhino } = facts;
  const jobs = new PrepareJobs();
  const blender = new BlenderConversions(facts);
  const fileOf = documentPaths(facts);

  const convert = async (extension: string, request: PrepareRequest): Promise<PrepareResult> => {
    const { path, progress, signal, force, ofAgent } = request;
    switch (extension) {
      case '3dm':
        return rhino.prepareRhino3D(path, progress, signal, force);
      case 'blend':
        return blender.convert(path, progress);
      case 'pln':
        return archicad.prepareArchicadModel(path, progress, signal, force, ofAgent);
      case 'rvt':
        return revit.prepareRevit3D(path, progress, signal, force, ofAgent);
      case 'ifczip':
        return unsupported(path, 'Zipped IFC is not read directly. Unzip it and open the .ifc inside.');
      default:
        return unsupported(path, `No viewer for .${extension} files.`);
    }
  };

  const models: Omit<Models, 'handlers'> = {
    async prepare(given, progress, options) {
      const path = fileOf(given);
      const extension = extname(path).slice(1).toLowerCase();
      const app = cadFileType(path)?.program ?? 'none';
      const problem = await problemWith(path, given, app);
      if (problem) return problem;
      if (PASS_THROUGH_MODEL_EXTENSIONS.has(extension)) {
        return { status: 'ready', path, source: 'original', app };
      }
      const wanted = { force: options.force === true, ofAgent: options.ofAgent === true };
      const start = (signal: AbortSignal) => convert(extension, { path, progress, signal, ...wanted });
      return jobs.run(path, start, wanted.ofAgent);
    },
    cancel(given) {
      const path = fileOf(given);
      jobs.cancel(path);
      archicad.cancelArchicadOpen(path);
      archicad.cancelArchicadPlan(path);
      revit.cancelRevitPrepare(path);
    },
    saveCapture: (capture) => saveModelCapture(capture, facts),
    saveRender: (render) => saveModelRender({ ...render, folder: fileOf(render.folder) }, home),
  };

  return {
    ...models,
    handlers: {
      MODELS_PREPARE: (caller, path, options) =>
        models.prepare(path, progressTo(caller, path), options ?? {}),

      MODELS_PREPARE_PLAN: async (caller, path, options) => {
        const progress = progressTo(caller, path);
        const file = fileOf(path);
        const program = projectProgram(file) ?? 'archicad';
        if (program === 'rhino') {
          return { status: 'unsupported', app: 'rhino', message: 'Rhino models have no plan package.', path };
        }
        const problem = await problemWith(file, path, program);
        if (problem) return problem;
        const prepare = program === 'revit' ? revit.prepareRevitPlan : archicad.prepareArchicadPlan;
        return prepare(file, progress, options ?? {});
      },

      MODELS_CANCEL_PREPARE: (_caller, path) => models.cancel(path),

      MODELS_SAVE_CAPTURE: (_caller, capture) => models.saveCapture(capture),
      MODELS_SAVE_RENDER: (_caller, render) => models.saveRender(render),
    },
  };
}

/**
 * Returns the failure for a file that can't be reached, with its path as the caller wrote it. Returns null if the
 * file is there.
 */
async function problemWith(file: string, path: string, app: string): Promise<PrepareResult | null> {
  const failed = (message: string) => ({ status: 'failed', app, message, path }) as const;
  if (isAbsolute(file) && !(await answersWithin(file))) return failed(FILE_UNREACHABLE);
  const isHere = isAbsolute(file) && (await kindAt(file)) !== null;
  return isHere ? null : failed(`The file is not on this machine: ${path}`);
}

function progressTo({ page }: Caller, path: string): PrepareProgressListener {
  return (message, hint) =>
    page.push('MODELS_PREPARE_PROGRESS', { path, message, ...(hint ? { hint } : {}) });
}

const unsupported = (path: string, message: string): PrepareResult => ({
  status: 'unsupported',
  app: 'none',
  message,
  path,
});

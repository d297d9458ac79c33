import { existsSync } from 'node:fs';
import { extname, isAbsolute } from 'node:path';
import type { PrepareResult } from '../../shared/records/models';
import { expandUserPath } from '../agent/paths/expandUserPath';
import type { Core } from '../core';
import type { ArchicadExportServices } from '../services/archicad';
import type { ModelPreparationServices } from '../services/modelPreparation';
import type { RevitServices } from '../services/revit';
import type { RhinoServices } from '../services/rhino';
import { ArchicadModels } from './archicad/ArchicadModels';
import { BlenderConversions } from './blender/BlenderConversions';
import type { BlenderFacts } from './blender/findBlender';
import { PrepareJobs } from './PrepareJobs';
import type { PrepareRequest } from './prepareRequest';
import { type PictureFolders, saveModelCapture, saveModelRender } from './savePictures';

/** The links to the CAD programs, as far as their models are prepared. */
type CadLinks = ArchicadExportServices &
  Pick<RevitServices, 'prepareRevit3D'> &
  Pick<RhinoServices, 'prepareRhino3D'>;

export interface PreparationFacts
  extends BlenderFacts,
    Pick<Core, 'home' | 'owner'>,
    Pick<PictureFolders, 'ensureChatWorkspace'> {
  /** Asked for at each use: they are put together after this. */
  readonly links: () => CadLinks;
}

const PASS_THROUGH_MODEL_EXTENSIONS: ReadonlySet<string> = new Set([
  'ifc',
  'glb',
  'gltf',
  'obj',
  'fbx',
  'stl',
]);

const APPS: ReadonlyMap<string, string> = new Map([
  ['blend', 'blender'],
  ['pln', 'archicad'],
  ['rvt', 'revit'],
  ['3dm', 'rhino'],
]);

export function createModelPreparation(facts: PreparationFacts): ModelPreparationServices {
  const { home, env, links } = facts;
  const jobs = new PrepareJobs();
  const blender = new BlenderConversions(facts);
  const archicad = new ArchicadModels(home, links);
  const expand = (path: string) => expandUserPath(path, home, env);
  const folders = { ...facts, expandUserPath: expand };

  const convert = async (extension: string, request: PrepareRequest): Promise<PrepareResult> => {
    const { path, progress, signal, force } = request;
    switch (extension) {
      case '3dm':
        return links().prepareRhino3D(path, progress, force);
      case 'blend':
        return blender.convert(path, progress);
      case 'pln':
        return archicad.prepare(request);
      case 'rvt':
        return links().prepareRevit3D(path, progress, signal, force);
      case 'ifczip':
        return unsupported(path, 'Zipped IFC is not read directly. Unzip it and open the .ifc inside.');
      default:
        return unsupported(path, `No viewer for .${extension} files.`);
    }
  };

  return {
    async prepareModelForViewer(given, progress, options) {
      const path = expand(given);
      const extension = extname(path).slice(1).toLowerCase();
      const app = APPS.get(extension) ?? 'none';
      if (!isAbsolute(path) || !existsSync(path)) {
        return { status: 'failed', app, message: `The file is not on this machine: ${given}`, path: given };
      }
      if (PASS_THROUGH_MODEL_EXTENSIONS.has(extension)) {
        return { status: 'ready', path, source: 'original', app };
      }
      const force = options.force === true;
      return jobs.run(path, (signal) => convert(extension, { path, progress, signal, force }));
    },
    cancelModelPrepare(given) {
      const path = expand(given);
      jobs.cancel(path);
      links().cancelArchicadOpen(path);
    },
    markModelStale: (path) => archicad.markStale(path),
    saveModelCapture: (capture) => saveModelCapture(capture, folders),
    saveModelRender: (render) => saveModelRender(render, folders),
  };
}

const unsupported = (path: string, message: string): PrepareResult => ({
  status: 'unsupported',
  app: 'none',
  message,
  path,
});

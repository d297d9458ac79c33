import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, isAbsolute, join } from 'node:path';
import sharp from 'sharp';
import type { RhinoPoint } from '../../../shared/cad/rhino/document';
import { Refusal } from '../../frame/bridge';
import { numberOf, recordOf, textOf, textsOf } from '../../frame/values';
import type { Document } from '../Document';
import { frameOf, modelFile, nodesOf } from '../modelFile';
import { pointOf } from '../operations/operation';
import { drawingIn } from '../records';
import { documentIn, type Route, read } from './route';

type Fields = Readonly<Record<string, unknown>>;

/**
 * An export of the 3D model. Rhino can't do anything else while it reads geometry, so the export is divided
 * into steps.
 */
interface Job {
  readonly document: Document;
  readonly request: Fields;
  readonly total: number;
  processed: number;
}

const jobs = new Map<string, Job>();
const STEPS = 3;

function outputOf(request: Fields): string {
  const { dir, prefix } = recordOf(request.output);
  const folder = textOf(dir);
  const name = textOf(prefix, 'model');
  if (!isAbsolute(folder) || !existsSync(folder) || !/^[\w-]+$/.test(name)) {
    throw new Refusal(400, 'rejected', 'output needs a folder that is there, and a name');
  }
  return join(folder, `${name}.glb`);
}

function finish({ document, request, total }: Job): object {
  const { state, counter, revision } = document;
  const isPatch = Array.isArray(request.ids);
  const ids = isPatch ? textsOf(request.ids) : [...state.objects.keys()];
  const things = ids.flatMap((id) => state.objects.get(id) ?? []);
  const frame =
    request.origin === undefined
      ? frameOf(document)
      : { scale: state.units.scale, origin: pointOf(request, 'origin') };
  const nodes = nodesOf(state, things, frame);
  const drawn = nodes.filter(({ meshes, lines }) => meshes.length + lines.length > 0);
  const path = isPatch && drawn.length === 0 ? '' : outputOf(request);
  if (path !== '') writeFileSync(path, modelFile(state, drawn, frame));
  const shown = new Set(drawn.map(({ id }) => id));
  return {
    done: true,
    processed: total,
    total,
    counter,
    revision,
    path,
    origin: frame.origin,
    ids: [...shown],
    empty: things.flatMap(({ id }) => (shown.has(id) ? [] : [id])),
    removed: ids.filter((id) => !state.objects.has(id)),
  };
}

type Projection = (point: RhinoPoint) => readonly [right: number, up: number];

const projections: Readonly<Record<string, Projection>> = {
  Top: ([x, y]) => [x, y],
  Front: ([x, _y, z]) => [x, z],
  Right: ([_x, y, z]) => [y, z],
  Perspective: ([x, y, z]) => [(x + y) * 0.8, z + (y - x) * 0.4],
};

function picture({ state }: Document, project: Projection, width: number, height: number): string {
  const things = [...state.objects.values()].filter(({ hidden }) => !hidden);
  const lines = things.flatMap((thing) => drawingIn(state, thing).lines.map((line) => line.map(project)));
  const all = lines.flat();
  const range = (axis: 0 | 1) =>
    all.reduce(([low, high], at) => [Math.min(low, at[axis]), Math.max(high, at[axis])] as const, [
      Infinity,
      -Infinity,
    ] as const);
  const [left, right] = range(0);
  const [bottom, top] = range(1);
  const scale = 0.9 * Math.min(width / (right - left || 1), height / (top - bottom || 1));
  const place = ([x, y]: readonly [number, number]) =>
    `${(width / 2 + (x - (left + right) / 2) * scale).toFixed(1)},${(height / 2 - (y - (bottom + top) / 2) * scale).toFixed(1)}`;
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">`,
    '<rect width="100%" height="100%" fill="#9da3aa"/>',
    ...lines.map((line) => `<polyline points="${line.map(place).join(' ')}" fill="none" stroke="#111"/>`),
    '</svg>',
  ].join('');
}

export const modelRoutes: Readonly<Record<string, Route>> = {
  'snapshot/3d': read((rhino, request) => {
    const { body } = request;
    if (body.job === undefined) {
      outputOf(body);
      const document = documentIn(rhino, request);
      const total = Array.isArray(body.ids) ? body.ids.length : document.state.objects.size;
      const id = randomUUID();
      const job = { document, request: body, total, processed: Math.ceil(total / STEPS) };
      jobs.set(id, job);
      return { done: false, job: id, processed: job.processed, total };
    }
    const id = textOf(body.job);
    const job = jobs.get(id);
    if (!job) throw new Refusal(404, 'not_found', 'There is no such job.');
    job.processed = Math.min(job.total, job.processed + Math.ceil(job.total / STEPS));
    if (job.processed < job.total)
      return { done: false, job: id, processed: job.processed, total: job.total };
    jobs.delete(id);
    return finish(job);
  }),
  capture: read(async (rhino, request) => {
    const document = documentIn(rhino, request);
    const { view, width, height } = request.body;
    const name = view === undefined || view === 'active' ? 'Perspective' : textOf(view);
    const project = Object.hasOwn(projections, name) ? projections[name] : undefined;
    if (!project) throw new Refusal(404, 'not_found', `There is no view ${name}.`);
    const output = textOf(request.body.output);
    if (!isAbsolute(output) || !/\.png$/i.test(output)) {
      throw new Refusal(400, 'rejected', 'output must be the path of a PNG file');
    }
    const size = (value: unknown, otherwise: number) =>
      Math.min(4000, Math.max(16, numberOf(value, otherwise)));
    mkdirSync(dirname(output), { recursive: true });
    const drawing = picture(document, project, size(width, 1200), size(height, 900));
    await sharp(Buffer.from(drawing)).png().toFile(output);
    return { output, path: output };
  }),
};

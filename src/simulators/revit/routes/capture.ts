import { mkdirSync } from 'node:fs';
import { dirname, isAbsolute } from 'node:path';
import sharp from 'sharp';
import { Refusal } from '../../frame/bridge';
import { numberOf, recordOf, textOf } from '../../frame/values';
import { boundsOf, type Point, type Ring } from '../../geometry/points';
import { type Document, placedElements } from '../Document';
import type { Element } from '../elements';
import { isShown } from '../planRecords';
import { heightsOf, outlineOf, wallFaces } from '../shapes';
import { planOf } from './plans';
import { documentIn, type Route, write } from './route';

const HEIGHT_OF_WIDTH = 0.75;
const MARGIN = 0.08;

function viewIn(document: Document, wanted: unknown) {
  const named =
    wanted === undefined || wanted === 'active' ? document.activeView : (recordOf(wanted).id ?? wanted);
  const view = document.views().find(({ id, name }) => String(id) === String(named) || name === named);
  if (!view) throw new Refusal(404, 'not_found', `There is no view ${String(named)}`);
  return view;
}

interface Face {
  readonly ring: Ring;
  readonly fill: string;
}

/** Returns the polygons that a view shows. Plans are drawn from above, and all other views from the south. */
function facesOf(document: Document, view: ReturnType<typeof viewIn>): readonly Face[] {
  const level = document.elements.get(view.level ?? -1);
  const elements = placedElements(document);
  if (!level) {
    return elements.flatMap((element) => {
      const bounds = boundsOf(outlineOf(document, element));
      const [bottom, top] = heightsOf(document, element);
      if (!bounds || element.shape.kind === 'room') return [];
      const { xMin, xMax } = bounds;
      const corners = [
        [xMin, bottom],
        [xMax, bottom],
        [xMax, top],
        [xMin, top],
      ] as const;
      return [{ ring: corners.map(([x, y]) => ({ x, y })), fill: '#f4f2ee' }];
    });
  }
  const kind = view.shape.type === 'CeilingPlan' ? 'ceiling' : 'floor';
  const plan = planOf(document, level, { view_kind: kind, view_ids: [view.id] });
  const faces = (element: Element): readonly Face[] =>
    element.shape.kind === 'wall'
      ? wallFaces(document, element, 1.2).map((ring) => ({ ring, fill: '#8d8d8d' }))
      : [{ ring: outlineOf(document, element), fill: 'none' }];
  return elements.filter((element) => isShown(document, element, plan)).flatMap(faces);
}

const escaped = (text: string): string =>
  text.replace(/[&<>]/g, (sign) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign] ?? sign);

/**
 * Returns the SVG image of a view. The name of the view and a mark in one corner make it possible to tell
 * which part of the image is shown.
 */
function drawing(document: Document, view: ReturnType<typeof viewIn>, width: number): string {
  const height = Math.round(width * HEIGHT_OF_WIDTH);
  const faces = facesOf(document, view).filter(({ ring }) => ring.length > 1);
  const bounds = boundsOf(faces.flatMap(({ ring }) => ring)) ?? { xMin: 0, yMin: 0, xMax: 1, yMax: 1 };
  const scale =
    (1 - 2 * MARGIN) * Math.min(width / (bounds.xMax - bounds.xMin), height / (bounds.yMax - bounds.yMin));
  const at = ({ x, y }: Point) =>
    `${(width * MARGIN + (x - bounds.xMin) * scale).toFixed(1)},${(height * (1 - MARGIN) - (y - bounds.yMin) * scale).toFixed(1)}`;
  const mark = width / 30;
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">`,
    '<rect width="100%" height="100%" fill="white"/>',
    ...faces.map(
      ({ ring, fill }) =>
        `<polygon points="${ring.map(at).join(' ')}" fill="${fill}" stroke="#333" stroke-width="${width / 1600}"/>`,
    ),
    `<path d="M0 0H${mark}L0 ${mark}Z" fill="#c0392b"/>`,
    `<text x="${mark * 1.4}" y="${mark}" font-family="sans-serif" font-size="${mark * 0.8}">${escaped(view.name)}</text>`,
    '</svg>',
  ].join('');
}

export const captureRoutes: Readonly<Record<string, Route>> = {
  capture: write(async (revit, request) => {
    const document = documentIn(revit, request);
    const { view, size, path, output = path } = request.body;
    const file = textOf(output);
    if (!isAbsolute(file) || !/\.png$/i.test(file)) {
      throw new Refusal(400, 'bad_request', 'output must be the path of a PNG file');
    }
    const width = Math.min(8000, Math.max(16, Math.round(numberOf(recordOf(size).width, 1600))));
    mkdirSync(dirname(file), { recursive: true });
    await sharp(Buffer.from(drawing(document, viewIn(document, view), width)))
      .png()
      .toFile(file);
    return { output: file, path: file };
  }),
};

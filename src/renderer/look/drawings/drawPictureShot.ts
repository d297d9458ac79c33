import type { Bounds2 } from '../../../shared/geometry/bounds';
import { roundTo } from '../../../shared/geometry/roundTo';
import { isRecord } from '../../../shared/isRecord';
import type { LookShot, ShotResult } from '../../../shared/records/look';
import { drawShotOverlay } from '../shot/drawShotOverlay';
import { shotCanvas } from '../shot/shotCanvas';
import { fullName } from './chooseDrawing';
import { pictureFrame } from './drawingFrame';
import { kindLabel } from './listDrawings';
import type { DrawingEntry, DrawingSet } from './loadDrawingSet';

const CAPTURE_MS = 120_000;
const MAX_CAPTURE_WIDTH = 4096;

/** Draws a part of a PDF page, or of a Revit view that is available only as an image. */
export async function drawPictureShot(
  set: DrawingSet,
  entry: DrawingEntry,
  shot: LookShot,
  number: number,
  width: number,
  height: number,
  notes: string[],
): Promise<ShotResult> {
  const { source, id, kind, name } = entry;
  if (shot.focus || shot.show_only || shot.hide) {
    const what = source.kind === 'page' ? 'a PDF page' : 'this Revit view';
    notes.push(`${what} is a picture: focus, show_only and hide do not apply, and it carries no tags`);
  }
  const frame = pictureFrame(shot, notes);
  const { canvas, context } = shotCanvas(width, height, 'No 2D canvas to draw on');
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  if (source.kind === 'page' && set.pdf) {
    const page = await drawPage(set.pdf, source.page, frame, width, height);
    context.drawImage(page, 0, 0);
    page.close();
  } else if (source.kind === 'revit_picture') {
    const view = await captureView(set.path, source.viewId, frame, width);
    drawFramed(context, view, frame);
    view.close();
  } else throw new Error('not a picture');

  const { zoom = 1 } = shot;
  const title = `${kindLabel(kind)} · ${fullName(entry)}${zoom === 1 ? '' : ` · zoom ${zoom}`}`;
  drawShotOverlay(context, { title: `${number}. ${title}`, tags: [] });
  return {
    shot: number,
    view: 'drawing',
    title,
    width,
    height,
    drawing: { id, kind, name },
    frame: {
      area: [frame.minX, frame.minY, frame.maxX, frame.maxY].map((side) => roundTo(side, 4)),
      units: 'fraction',
    },
    elements: [],
    visible_elements: 0,
    visible_by_type: {},
    hidden_by_filter: 0,
    ...(notes.length > 0 && { notes }),
    png: canvas.toDataURL('image/png'),
  };
}

async function drawPage(
  pdf: NonNullable<DrawingSet['pdf']>,
  page: number,
  { minX, minY, maxX, maxY }: Bounds2,
  width: number,
  height: number,
): Promise<ImageBitmap> {
  const [size = pdf.pageSize] = await pdf.sizes(page, 1);
  const right = (maxX - minX) * size.width;
  const down = (maxY - minY) * size.height;
  const density = Math.min(width / right, height / down);
  return pdf.print(page, density, {
    width,
    height,
    x: (width - right * density) / 2 - minX * size.width * density,
    y: (height - down * density) / 2 - minY * size.height * density,
  });
}

/** Has Revit render a view, at a size at which the shown part fills the shot without upscaling. */
async function captureView(
  path: string,
  view: number,
  { minX, maxX }: Bounds2,
  width: number,
): Promise<ImageBitmap> {
  const wanted = Math.max(width, width / Math.max(0.05, maxX - minX));
  const answer = await dolva.revit.call({
    path,
    route: 'capture',
    timeoutMs: CAPTURE_MS,
    body: { view, size: { width: Math.round(Math.min(MAX_CAPTURE_WIDTH, wanted)) }, fit: true },
  });
  if (!answer.ok) throw new Error(answer.message);
  const data = isRecord(answer.data) ? answer.data : {};
  const file = data.output || data.path;
  if (typeof file !== 'string') throw new Error('Revit did not say where it wrote the picture');
  const bytes = await dolva.fs.readFileBuffer(file);
  return createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: 'image/png' }));
}

function drawFramed(
  context: CanvasRenderingContext2D,
  picture: ImageBitmap,
  { minX, minY, maxX, maxY }: Bounds2,
): void {
  const { width, height } = context.canvas;
  const x = minX * picture.width;
  const y = minY * picture.height;
  const right = (maxX - minX) * picture.width;
  const down = (maxY - minY) * picture.height;
  const scale = Math.min(width / right, height / down);
  const left = (width - right * scale) / 2;
  const top = (height - down * scale) / 2;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, x, y, right, down, left, top, right * scale, down * scale);
}

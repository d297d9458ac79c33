import type { Bounds2 } from '../../../shared/geometry/bounds';
import { roundTo } from '../../../shared/geometry/roundTo';
import { isRecord } from '../../../shared/isRecord';
import type { LookShot, ShotResult } from '../../../shared/records/look';
import { drawShotOverlay } from '../shot/drawShotOverlay';
import { shotCanvas } from '../shot/shotCanvas';
import { fullName } from './chooseDrawing';
import { commentNotes, commentsIn, drawCommentMarks } from './commentNotes';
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
  const wanted = pictureFrame(shot, notes);
  const { canvas, context } = shotCanvas(width, height, 'No 2D canvas to draw on');
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  let frame: Bounds2;
  if (source.kind === 'page' && set.pdf) {
    frame = await drawPage(context, set.pdf, source.page, wanted);
    const comments = commentsIn(await set.pdf.comments(source.page), frame);
    drawCommentMarks(context, comments, frame);
    notes.push(...commentNotes(comments));
  } else if (source.kind === 'revit_picture') {
    const view = await captureView(set.path, source.viewId, wanted, width);
    const placed = placedPicture(view, wanted, context.canvas);
    context.imageSmoothingQuality = 'high';
    context.drawImage(view, placed.x, placed.y, view.width * placed.scale, view.height * placed.scale);
    view.close();
    frame = placed.frame;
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

/** Draws the wanted part of a page. Returns the part that is visible, which can be wider or higher. */
async function drawPage(
  context: CanvasRenderingContext2D,
  pdf: NonNullable<DrawingSet['pdf']>,
  page: number,
  wanted: Bounds2,
): Promise<Bounds2> {
  const { width, height } = context.canvas;
  const [size = pdf.pageSize] = await pdf.sizes(page, 1);
  const { scale, x, y, frame } = placedPicture(size, wanted, { width, height });
  // Drawn at twice the size, as for the user. Otherwise, a fine hatch would look like a solid area.
  const large = { width: 2 * width, height: 2 * height, x: 2 * x, y: 2 * y };
  const drawing = await pdf.capture(page, 2 * scale, large);
  context.imageSmoothingQuality = 'high';
  context.drawImage(drawing, 0, 0, width, height);
  drawing.close();
  return frame;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * Returns the scale and the corner at which a page or picture is drawn, so that the wanted part is as large as
 * possible in the middle of the canvas. `frame` is the part that the whole canvas shows.
 */
export function placedPicture(picture: Size, { minX, minY, maxX, maxY }: Bounds2, canvas: Size) {
  const scale = Math.min(
    canvas.width / ((maxX - minX) * picture.width),
    canvas.height / ((maxY - minY) * picture.height),
  );
  const right = canvas.width / (picture.width * scale);
  const down = canvas.height / (picture.height * scale);
  const left = (minX + maxX - right) / 2;
  const top = (minY + maxY - down) / 2;
  return {
    scale,
    x: -left * picture.width * scale,
    y: -top * picture.height * scale,
    frame: { minX: left, minY: top, maxX: left + right, maxY: top + down },
  };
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

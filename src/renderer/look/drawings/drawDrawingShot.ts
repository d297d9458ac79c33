import type { LookShot, ShotResult } from '../../../shared/records/look';
import { chooseDrawing } from './chooseDrawing';
import { drawPictureShot } from './drawPictureShot';
import { drawVectorDrawingShot } from './drawVectorDrawingShot';
import type { DrawingSet } from './loadDrawingSet';

export async function drawDrawingShot(
  set: DrawingSet,
  shot: LookShot,
  number: number,
  width: number,
  height: number,
  refresh: boolean,
): Promise<ShotResult> {
  const notes: string[] = [];
  const entry = chooseDrawing(set.drawings, shot, notes);
  return entry.drawn === 'picture'
    ? drawPictureShot(set, entry, shot, number, width, height, notes)
    : drawVectorDrawingShot(set, entry, shot, number, width, height, refresh, notes);
}

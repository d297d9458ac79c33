import type { Stop } from '../../../../shared/lifecycle';
import type { WebViewClient } from './WebViewClient';

/** Time in ms that the first picture may take to arrive in the right size. */
const FIRST_PICTURE_MS = 300;

/** Whether a picture fills the element that contains the canvas, apart from rounding. */
function fillsArea({ width, height }: ImageBitmap, { parentElement: area }: HTMLCanvasElement): boolean {
  if (!area) return true;
  const missingWidth = area.clientWidth * devicePixelRatio - width;
  const missingHeight = area.clientHeight * devicePixelRatio - height;
  return Math.abs(missingWidth) < 2 && Math.abs(missingHeight) < 2;
}

/** Draws the images of the web page in order. The next one is only requested after the last one was drawn. */
export function drawPictures(client: WebViewClient, canvas: HTMLCanvasElement): Stop {
  const context = canvas.getContext('bitmaprenderer');
  let turn = Promise.resolve();
  let isEmpty = true;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const show = (bitmap: ImageBitmap) => {
    isEmpty = false;
    // After a resize, the web page keeps its old size for a moment. If its picture were stretched, clicks would
    // miss what it shows.
    canvas.style.width = `${bitmap.width / devicePixelRatio}px`;
    canvas.style.height = `${bitmap.height / devicePixelRatio}px`;
    context?.transferFromImageBitmap(bitmap);
  };
  const draw = async (picture: Blob) => {
    const bitmap = await createImageBitmap(picture);
    clearTimeout(waiting);
    // A new web page is often drawn in the browser's default size first, which would flicker.
    if (isEmpty && !fillsArea(bitmap, canvas)) waiting = setTimeout(() => show(bitmap), FIRST_PICTURE_MS);
    else show(bitmap);
  };
  const unfollow = client.onPicture.on((picture) => {
    turn = turn
      .then(() => draw(picture))
      .catch((error: unknown) => console.warn('A picture of a web page could not be drawn:', error))
      .then(() => client.post('drawn'));
  });
  return () => {
    unfollow();
    clearTimeout(waiting);
  };
}

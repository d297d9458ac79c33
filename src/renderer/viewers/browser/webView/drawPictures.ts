import type { Stop } from '../../../../shared/lifecycle';
import type { WebViewClient } from './WebViewClient';

/** Draws the images of the web page in order. The next one is only requested after the last one was drawn. */
export function drawPictures(client: WebViewClient, canvas: HTMLCanvasElement): Stop {
  const context = canvas.getContext('bitmaprenderer');
  let turn = Promise.resolve();
  const draw = async (picture: Blob) => {
    const bitmap = await createImageBitmap(picture);
    // After a resize, the web page keeps its old size for a moment. If its picture were stretched, clicks would
    // miss what it shows.
    canvas.style.width = `${bitmap.width / devicePixelRatio}px`;
    canvas.style.height = `${bitmap.height / devicePixelRatio}px`;
    context?.transferFromImageBitmap(bitmap);
  };
  return client.onPicture.on((picture) => {
    turn = turn
      .then(() => draw(picture))
      .catch((error: unknown) => console.warn('A picture of a web page could not be drawn:', error))
      .then(() => client.post('drawn'));
  });
}

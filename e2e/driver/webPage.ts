import type { Person } from './Person';

/** Returns the centre of the area that shows the web page, and the colour in its lower half. */
export function webPicture({ page }: Person) {
  return page.evaluate(() => {
    const canvas = [...document.querySelectorAll('canvas')].find((one) =>
      one.checkVisibility({ visibilityProperty: true }),
    );
    if (!canvas) throw new Error('No web page is shown.');
    // The canvas has the size of its last picture, which may be older than the size of the area.
    const area = canvas.parentElement ?? canvas;
    const { x, y, width, height } = area.getBoundingClientRect();
    const pixel = new OffscreenCanvas(1, 1).getContext('2d');
    pixel?.drawImage(canvas, -width / 2, -height * 0.9);
    return { x: x + width / 2, y: y + height / 2, colour: String(pixel?.getImageData(0, 0, 1, 1).data) };
  });
}

export async function clickWebPage(person: Person): Promise<void> {
  const { x, y } = await webPicture(person);
  await person.page.mouse.click(x, y);
}

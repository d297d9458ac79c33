import type { ClipboardContent } from '../shared/webViewWire';

/** Returns the content of the system clipboard in a serializable form. */
export async function readClipboard(): Promise<ClipboardContent> {
  const [item] = await navigator.clipboard.read();
  const take = async (type: string) => (item?.types.includes(type) ? item.getType(type) : null);
  const [text, html, image] = await Promise.all(['text/plain', 'text/html', 'image/png'].map(take));
  return {
    ...(text && { text: await text.text() }),
    ...(html && { html: await html.text() }),
    ...(image && { image: await addressOf(image) }),
  };
}

export async function writeClipboard({ text, html, image }: ClipboardContent): Promise<void> {
  const parts = {
    ...(text !== undefined && { 'text/plain': text }),
    ...(html !== undefined && { 'text/html': html }),
    ...(image !== undefined && { 'image/png': pngOf(image) }),
  };
  if (Object.keys(parts).length > 0) await navigator.clipboard.write([new ClipboardItem(parts)]);
}

function addressOf(blob: Blob): Promise<string> {
  const reader = new FileReader();
  return new Promise((resolve, reject) => {
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

/** Converts an image to PNG, the only image format that the clipboard accepts. */
async function pngOf(address: string): Promise<Blob> {
  const picture = new Image();
  picture.src = address;
  await picture.decode();
  const canvas = new OffscreenCanvas(picture.naturalWidth, picture.naturalHeight);
  canvas.getContext('2d')?.drawImage(picture, 0, 0);
  return canvas.convertToBlob();
}

import { nodesOf, type WordFile, type WordNode } from './wordFile';

/** What the library doesn't read of a picture. */
export interface Picture {
  /** Id of its file, or null if the picture is only linked. */
  readonly file: string | null;
  readonly isMirroredX: boolean;
  readonly isMirroredY: boolean;
  readonly isBehindText: boolean;
  /** Distances from the text around a floating picture, as a value for `margin`. */
  readonly margin: string;
}

/** Unit of lengths in drawings, per point. */
const EMU = 12_700;

/**
 * Reads what the library doesn't read of the pictures in a part, and puts their indexes in the place of the ids
 * of their files, so that each can be found again after the part was parsed.
 */
export function readPictures(root: Element, pictures: Picture[]): boolean {
  const found = root.querySelectorAll('pic > blipFill > blip');
  for (const blip of found) {
    const embedded = [...blip.attributes].find(({ localName }) => localName === 'embed');
    const anchor = blip.closest('anchor');
    const frame = blip.closest('pic')?.querySelector('spPr > xfrm');
    const isOn = (element: Element | null | undefined, name: string) =>
      /^(1|true|on)$/.test(element?.getAttribute(name) ?? '');
    const index = pictures.push({
      file: embedded?.value ?? null,
      isMirroredX: isOn(frame, 'flipH'),
      isMirroredY: isOn(frame, 'flipV'),
      isBehindText: isOn(anchor, 'behindDoc'),
      margin: ['distT', 'distR', 'distB', 'distL']
        .map((name) => `${Number(anchor?.getAttribute(name) ?? 0) / EMU}pt`)
        .join(' '),
    });
    blip.setAttribute(embedded?.name ?? 'embed', String(index - 1));
  }
  return found.length > 0;
}

/**
 * Crops, turns and mirrors pictures within their own room. The library would let them cover the text around
 * them.
 */
export function placePictures(file: WordFile, pictures: readonly Picture[]): void {
  for (const part of file.parts) {
    for (const node of nodesOf(part)) {
      if (node.type !== 'drawing') continue;
      const [image] = node.children ?? [];
      const picture = image?.type === 'image' && pictures[Number(image.src)];
      if (picture) place(node, image, picture);
    }
  }
}

function place({ cssStyle: room = {} }: WordNode, image: WordNode, picture: Picture): void {
  const { srcRect, rotation = 0, cssStyle: style = {} } = image;
  image.src = picture.file;
  image.srcRect = null;
  image.rotation = 0;
  // The position is for groups of shapes. Word ignores it for a single picture.
  style.left = undefined;
  style.top = undefined;
  if (srcRect?.some((part) => part !== 0)) {
    const [left, top, right, bottom] = srcRect.map((part) => `${100 * part}%`);
    style.objectViewBox = `inset(${top} ${right} ${bottom} ${left})`;
  }
  const { isMirroredX, isMirroredY, isBehindText, margin } = picture;
  style.transform = `rotate(${rotation}deg) scale(${isMirroredX ? -1 : 1}, ${isMirroredY ? -1 : 1})`;
  if (isBehindText) room.zIndex = '-1';
  if (room.float) {
    room.margin = margin;
    room[room.float === 'left' ? 'marginLeft' : 'marginRight'] = '0';
  }
  if (room.height === '0px') {
    // Pictures in front of the text or behind it take no room.
    room.verticalAlign = 'top';
    style.position = 'absolute';
    return;
  }
  const [width, height] = [style.width, style.height].map((length) => Number.parseFloat(length ?? ''));
  if (!rotation || !width || !height) return;
  const angle = (rotation * Math.PI) / 180;
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const turnedWidth = width * cos + height * sin;
  const turnedHeight = width * sin + height * cos;
  style.margin = `${(turnedHeight - height) / 2}pt ${(turnedWidth - width) / 2}pt`;
  room.height = `${turnedHeight}pt`;
  if (room.width !== '100%') room.width = `${turnedWidth}pt`;
}

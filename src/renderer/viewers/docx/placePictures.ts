import { type Offset, positionOnPage } from './pagePosition';
import { RIGHT_HALF } from './shapeCss';
import { EMU, isInCell, isOn } from './vml';
import { nodesOf, type WordFile, type WordNode } from './wordFile';

/** What the library doesn't read of a picture. */
export interface Picture {
  /** Id of its file, or null if the picture is only linked. */
  readonly file: string | null;
  readonly isMirroredX: boolean;
  readonly isMirroredY: boolean;
  /** Horizontal and vertical position of a floating picture. */
  readonly position: readonly [x: Offset, y: Offset];
  readonly zIndex: number;
  /** Distances from the text around a floating picture, as a value for `margin`. */
  readonly margin: string;
}

/** Class of the elements that contain pictures which take no room. */
const ANCHOR = 'docx-anchor';

/** How much lower a picture behind the text is stacked than one in front of it. */
const BEHIND_TEXT = 503_316_480;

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
    const index = pictures.push({
      file: embedded?.value ?? null,
      isMirroredX: isOn(frame, 'flipH'),
      isMirroredY: isOn(frame, 'flipV'),
      position: [offsetOf(anchor, 'H', 'cx'), offsetOf(anchor, 'V', 'cy')],
      zIndex:
        Number(anchor?.getAttribute('relativeHeight') ?? 0) - (isOn(anchor, 'behindDoc') ? BEHIND_TEXT : 0),
      margin: ['distT', 'distR', 'distB', 'distL']
        .map((name) => `${Number(anchor?.getAttribute(name) ?? 0) / EMU}pt`)
        .join(' '),
    });
    blip.setAttribute(embedded?.name ?? 'embed', String(index - 1));
  }
  return found.length > 0;
}

function offsetOf(anchor: Element | null, axis: 'H' | 'V', size: 'cx' | 'cy'): Offset {
  const part = (name: string) => anchor?.querySelector(`:scope > ${name}`);
  const length = (value: string | null | undefined) => `${Number(value ?? 0) / EMU}pt`;
  return {
    from: isInCell(anchor) ? 'cell' : (part(`position${axis}`)?.getAttribute('relativeFrom') ?? 'page'),
    align: part(`position${axis} > align`)?.textContent ?? null,
    distance: length(part(`position${axis} > posOffset`)?.textContent),
    size: length(part('extent')?.getAttribute(size)),
  };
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

function place(node: WordNode, image: WordNode, picture: Picture): void {
  const { cssStyle: room = {} } = node;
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
  const { isMirroredX, isMirroredY, position, zIndex, margin } = picture;
  style.transform = `rotate(${rotation}deg) scale(${isMirroredX ? -1 : 1}, ${isMirroredY ? -1 : 1})`;
  if (room.float) {
    const [{ align, distance }] = position;
    if (!align && Number.parseFloat(distance) > RIGHT_HALF) room.float = 'right';
    room.margin = margin;
    room[room.float === 'left' ? 'marginLeft' : 'marginRight'] = '0';
  }
  if (room.height === '0px') {
    // Pictures in front of the text or behind it take no room, and most are placed on the page.
    node.className = ANCHOR;
    room.verticalAlign = 'top';
    Object.assign(style, { position: 'absolute', zIndex: String(zIndex), ...positionOnPage(...position) });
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

/** Lets the page position its pictures. The library makes the element around each of them do so. */
export function releaseAnchors(element: HTMLElement): void {
  for (const anchor of element.querySelectorAll<HTMLElement>(`.${ANCHOR}`)) anchor.style.position = 'static';
}

import {
  Color,
  DoubleSide,
  MeshStandardMaterial,
  MirroredRepeatWrapping,
  RepeatWrapping,
  SRGBColorSpace,
  Texture,
} from 'three';
import type { ArchicadSurface, SurfaceTexture } from '../../../shared/cad/archicad/surfaces';
import { readFileBytes } from '../../app/files/fileBytes';
import { setTextureFrame } from '../elements/TextureFrame';
import { fileBesideModel } from '../loading/filesBeside';

/** Colour of an Archicad surface in sRGB, from 0 to 1. */
export type SurfaceColour = ArchicadSurface['color'];

const MAX_SIDE = 2048;
const ANISOTROPY = 8;

/**
 * Loads the texture of a surface. Returns null if its image is missing or can't be read, so that the surface
 * keeps its colour.
 */
export async function loadSurfaceTexture(
  model: string,
  { file, alpha, mirrorX, mirrorY }: SurfaceTexture,
  backdrop: SurfaceColour,
  signal?: AbortSignal,
): Promise<Texture | null> {
  if (!file) return null;
  try {
    const bytes = await readFileBytes(fileBesideModel(model, file), signal);
    const picture = await decode(new Blob([bytes]));
    const texture = new Texture(alpha === 'color' ? painted(picture, backdrop) : picture);
    // The graphics library can't flip decoded images, so they are flipped while decoding.
    texture.flipY = false;
    texture.colorSpace = SRGBColorSpace;
    texture.wrapS = mirrorX ? MirroredRepeatWrapping : RepeatWrapping;
    texture.wrapT = mirrorY ? MirroredRepeatWrapping : RepeatWrapping;
    texture.anisotropy = ANISOTROPY;
    texture.needsUpdate = true;
    return texture;
  } catch {
    return null;
  }
}

async function decode(file: Blob): Promise<ImageBitmap> {
  const whole = await createImageBitmap(file);
  const scale = Math.min(1, MAX_SIDE / Math.max(whole.width, whole.height));
  const size = (length: number) => Math.max(1, Math.round(length * scale));
  const resizeWidth = size(whole.width);
  const resizeHeight = size(whole.height);
  whole.close();
  return createImageBitmap(file, {
    resizeWidth,
    resizeHeight,
    resizeQuality: 'high',
    imageOrientation: 'flipY',
    premultiplyAlpha: 'none',
  });
}

/** Draws an image over a colour, which is visible where the image is transparent. */
function painted(picture: ImageBitmap, colour: SurfaceColour): ImageBitmap {
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  const context = canvas.getContext('2d');
  if (!context) return picture;
  context.fillStyle = `rgb(${colour.map((part) => Math.round(part * 255)).join(' ')})`;
  context.fillRect(0, 0, picture.width, picture.height);
  context.drawImage(picture, 0, 0);
  picture.close();
  return canvas.transferToImageBitmap();
}

export function disposeSurfaceTexture(texture: Texture): void {
  (texture.source.data as Partial<ImageBitmap> | null)?.close?.();
  texture.dispose();
}

export function applySurfaceTexture(
  material: MeshStandardMaterial,
  texture: Texture,
  { xSize, ySize, rotation, fromCorner = false, alpha }: SurfaceTexture,
): void {
  material.map = texture;
  // Another colour would tint the texture.
  material.color.set('white');
  if (alpha === 'transparency') material.alphaTest = 0.5;
  setTextureFrame(material, { xSize, ySize, rotation, fromCorner });
  material.needsUpdate = true;
}

export function materialForSurface({ name, color, transparency }: ArchicadSurface): MeshStandardMaterial {
  const isOpaque = !(transparency > 0);
  return new MeshStandardMaterial({
    name,
    color: new Color().setRGB(...color, SRGBColorSpace),
    side: DoubleSide,
    transparent: !isOpaque,
    opacity: isOpaque ? 1 : Math.max(0.05, 1 - transparency),
    depthWrite: isOpaque,
  });
}

import { type Material, Matrix3, Vector3 } from 'three';

/** Describes how the texture of a material is laid onto surfaces. */
export interface TextureFrame {
  /** Width in metres that one repetition of the texture covers. */
  readonly xSize: number;
  readonly ySize: number;
  /** Angle in radians. */
  readonly rotation: number;
  /** Whether the texture starts at the corner of each mesh instead of the world's origin. */
  readonly fromCorner: boolean;
}

const KEY = 'archicadTexture';
/** Vertical component of a unit normal above which a face counts as horizontal. */
const HORIZONTAL = 0.98;

export function textureFrameOf(material: Material): TextureFrame | null {
  return (material.userData[KEY] as TextureFrame | undefined) ?? null;
}

export function setTextureFrame(material: Material, frame: TextureFrame): void {
  material.userData[KEY] = frame;
}

/**
 * Projects the texture flat onto every face, upright on walls and with north up on floors. Returns two
 * numbers per vertex.
 */
export function planarTextureCoordinates(
  positions: Float32Array,
  normals: Float32Array,
  { xSize, ySize, rotation, fromCorner }: TextureFrame,
): Float32Array {
  const coordinates = new Float32Array((positions.length / 3) * 2);
  const position = new Vector3();
  const normal = new Vector3();
  const point = new Vector3();
  const turn = new Matrix3().makeRotation(-rotation);
  let minU = Number.POSITIVE_INFINITY;
  let minV = Number.POSITIVE_INFINITY;
  for (let vertex = 0; vertex < coordinates.length / 2; vertex += 1) {
    position.fromArray(positions, vertex * 3);
    onFace(point, position, normal.fromArray(normals, vertex * 3)).applyMatrix3(turn);
    minU = Math.min(minU, point.x);
    minV = Math.min(minV, point.y);
    coordinates.set([point.x, point.y], vertex * 2);
  }
  const [u0, v0] = fromCorner ? [minU, minV] : [0, 0];
  const width = xSize > 0 ? xSize : 1;
  const height = ySize > 0 ? ySize : 1;
  return coordinates.map((value, at) => (at % 2 === 0 ? (value - u0) / width : (value - v0) / height));
}

const tangent = new Vector3();

function onFace(target: Vector3, position: Vector3, normal: Vector3): Vector3 {
  if (Math.abs(normal.y) > HORIZONTAL) return target.set(position.x, -position.z, 0);
  tangent.set(normal.z, 0, -normal.x).normalize();
  return target.set(position.dot(tangent), position.dot(normal.cross(tangent)), 0);
}

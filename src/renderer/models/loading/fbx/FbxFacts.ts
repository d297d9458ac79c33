import { Euler, type EulerOrder, MathUtils, Matrix4, Quaternion, Vector3 } from 'three';
import { type FbxRecord, readFbxRecords } from './readFbxRecords';

/** Numbers of each property, keyed by its name. */
type Properties = ReadonlyMap<string, readonly (string | number)[]>;

/** The orders in which a model can turn around its axes, as numbered by FBX. */
const TURN_ORDERS = ['ZYX', 'YZX', 'XZY', 'ZXY', 'YXZ', 'XYZ'] as const;

/** Facts of an FBX file that the reader of the 3D library drops. */
export class FbxFacts {
  /** Whether the file is neither damaged nor incomplete. */
  readonly isWhole: boolean;
  readonly #settings: Properties;
  readonly #models = new Map<number, Properties>();
  /** Kinds of the shapes, such as "Mesh". */
  readonly #kinds = new Map<number, string>();
  readonly #shapeOfModel = new Map<number, number>();
  readonly #firstModelOfShape = new Map<number, number>();

  constructor(bytes: Uint8Array) {
    const top: FbxRecord[] = [];
    let isWhole = true;
    try {
      readFbxRecords(bytes, top);
    } catch {
      // The library can read some damaged files.
      isWhole = false;
    }
    this.isWhole = isWhole && top.some(({ name }) => name === 'Objects');
    const inside = (name: string) => top.filter((record) => record.name === name).flatMap((at) => at.records);
    this.#settings = propertiesIn(inside('GlobalSettings'));
    for (const { name, values, records } of inside('Objects')) {
      const [id, , kind] = values;
      if (typeof id !== 'number') continue;
      if (name === 'Model') this.#models.set(id, propertiesIn(records));
      else this.#kinds.set(id, String(kind));
    }
    for (const { values } of inside('Connections')) {
      const [, shape, model] = values;
      if (typeof shape !== 'number' || typeof model !== 'number') continue;
      if (!this.#kinds.has(shape) || !this.#models.has(model)) continue;
      this.#shapeOfModel.set(model, shape);
      if (!this.#firstModelOfShape.has(shape)) this.#firstModelOfShape.set(shape, model);
    }
  }

  /** Number of shapes that aren't meshes, such as curves and NURBS surfaces. */
  get facelessShapes(): number {
    return [...this.#firstModelOfShape.keys()].filter((shape) => this.#kinds.get(shape) !== 'Mesh').length;
  }

  get hasMeshes(): boolean {
    return [...this.#firstModelOfShape.keys()].some((shape) => this.#kinds.get(shape) === 'Mesh');
  }

  isHidden(model: number): boolean {
    return this.#models.get(model)?.get('Visibility')?.[0] === 0;
  }

  /** Returns the rotation from the axes of the file to those of the 3D views: x right, y up, z to the front. */
  rotation(): Quaternion {
    const up = this.#axis('Up') ?? new Vector3(0, 1, 0);
    let front = this.#axis('Front');
    const right = up.clone().cross(front ?? up);
    // Some files state axes that contradict each other or are left-handed. Then only the vertical one counts.
    if (!front || right.lengthSq() === 0 || !(this.#axis('Coord') ?? right).equals(right)) {
      front = up.z === 0 ? new Vector3(0, 0, 1) : new Vector3(0, -1, 0);
      right.crossVectors(up, front);
    }
    return new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(right, up, front).transpose());
  }

  /**
   * Returns the transform that moves the shape of a model to its place, or null if it is there already. The
   * library applies the pivot offset of the first model to all copies of a shape.
   */
  correctionOf(model: number): Matrix4 | null {
    const first = this.#firstModelOfShape.get(this.#shapeOfModel.get(model) ?? Number.NaN);
    if (first === undefined) return null;
    // The library also turns the shape in the order of the model's own rotation.
    const order = TURN_ORDERS[Number(this.#models.get(first)?.get('RotationOrder')?.[0] ?? 0)];
    const applied = this.#pivotOffset(first, order);
    const offset = this.#pivotOffset(model);
    if (applied.determinant() === 0 || offset.equals(applied)) return null;
    return offset.multiply(applied.invert());
  }

  #axis(name: string): Vector3 | null {
    const index = this.#settings.get(`${name}Axis`)?.[0];
    const sign = this.#settings.get(`${name}AxisSign`)?.[0] === -1 ? -1 : 1;
    if (index !== 0 && index !== 1 && index !== 2) return null;
    return new Vector3().setComponent(index, sign);
  }

  #pivotOffset(model: number, order: EulerOrder = 'ZYX'): Matrix4 {
    const properties = this.#models.get(model);
    const vector = (name: string, fallback: number) => {
      const [x, y, z] = (properties?.get(name) ?? []).map(Number);
      return new Vector3(x ?? fallback, y ?? fallback, z ?? fallback);
    };
    const turn = vector('GeometricRotation', 0).multiplyScalar(MathUtils.DEG2RAD);
    return new Matrix4().compose(
      vector('GeometricTranslation', 0),
      new Quaternion().setFromEuler(new Euler(turn.x, turn.y, turn.z, order)),
      vector('GeometricScaling', 1),
    );
  }
}

function propertiesIn(records: readonly FbxRecord[]): Properties {
  const properties = records
    .filter(({ name }) => name === 'Properties70')
    .flatMap((record) => record.records);
  return new Map(properties.map(({ values: [name, , , , ...values] }) => [String(name), values]));
}

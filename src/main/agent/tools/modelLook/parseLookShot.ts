import { isRecord } from '../../../../shared/isRecord';
import {
  CAMERA_PRESETS,
  type CameraPresetName,
  LOOK_LIMITS,
  LOOK_SIDES,
  LOOK_STYLES,
  LOOK_VIEWS,
  type LookShot,
  type Point3,
  type ShotCamera,
  type ShotSection,
} from '../../../../shared/records/look';
import { ToolError } from '../../../os/toolError';

// All keys of the object are preset names, which `Object.keys` can't express.
const PRESETS = Object.keys(CAMERA_PRESETS) as CameraPresetName[];

const ZOOM = [0.1, 50] as const;
const CAMERA_ZOOM = [0.1, 20] as const;
const CUT_HEIGHT = [0.05, 30] as const;

type Range = readonly [least: number, most: number];

export function lookFailure(message: string): ToolError {
  return new ToolError('exec_failed', `look_at_model: ${message}`);
}

/**
 * Reads the description of one image from the agent. The index counts from 0 and appears in error messages.
 */
export function parseLookShot(value: unknown, index: number): LookShot {
  const name = `shots[${index}]`;
  if (!isRecord(value)) throw lookFailure(`${name} must be an object`);
  const isFlatView = typeof value.view === 'string' && value.view.trim().toLowerCase() === '2d';
  const wanted = drawing(value.drawing, `${name}.drawing`);
  const usual = wanted === undefined ? '3d' : 'drawing';
  return withoutAbsent({
    view: (isFlatView ? 'plan' : choice(value.view, LOOK_VIEWS, `${name}.view`)) ?? usual,
    camera: parseShotCamera(value.camera, index),
    drawing: wanted,
    center: center(value.center, `${name}.center`),
    zoom: numberWithin(value.zoom, ZOOM, `${name}.zoom`),
    level: textOrIndex(value.level),
    cut_height: numberWithin(value.cut_height, CUT_HEIGHT, `${name}.cut_height`),
    side: choice(value.side, LOOK_SIDES, `${name}.side`),
    section: section(value.section, `${name}.section`),
    focus: idList(value.focus, `${name}.focus`),
    area: area(value.area, `${name}.area`),
    show_only: idList(value.show_only, `${name}.show_only`),
    hide: idList(value.hide, `${name}.hide`),
    style: choice(value.style, LOOK_STYLES, `${name}.style`),
    labels: typeof value.labels === 'boolean' ? value.labels : undefined,
    max_labels: whole(numberWithin(value.max_labels, [1, LOOK_LIMITS.maxLabels], `${name}.max_labels`)),
  });
}

function parseShotCamera(value: unknown, index: number): ShotCamera | undefined {
  const name = `shots[${index}].camera`;
  if (isAbsent(value)) return undefined;
  if (typeof value === 'string') {
    const preset = choice(value, PRESETS, name);
    return preset && { preset };
  }
  if (!isRecord(value)) throw lookFailure(`${name} must be an object or a preset name`);
  const position = point(value.position, `${name}.position`);
  const look_at = point(value.look_at, `${name}.look_at`);
  if ((position === undefined) !== (look_at === undefined)) {
    throw lookFailure(`${name} needs both position and look_at, or neither`);
  }
  return withoutAbsent({
    preset: choice(value.preset, PRESETS, `${name}.preset`),
    orbit: optionalNumber(value.orbit, `${name}.orbit`),
    tilt: optionalNumber(value.tilt, `${name}.tilt`),
    zoom: numberWithin(value.zoom, CAMERA_ZOOM, `${name}.zoom`),
    position,
    look_at,
  });
}

const isAbsent = (value: unknown) => value === undefined || value === null;

type Present<Fields> = { [Name in keyof Fields]: Exclude<Fields[Name], undefined> };

function withoutAbsent<Fields extends object>(fields: Fields): Present<Fields> {
  // The filter removes undefined values, which the type of `Object.fromEntries` can't express.
  return Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined),
  ) as Present<Fields>;
}

export function optionalNumber(value: unknown, name: string): number | undefined {
  if (isAbsent(value)) return undefined;
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  if (typeof number !== 'number' || !Number.isFinite(number)) {
    throw lookFailure(`${name} must be a number`);
  }
  return number;
}

function numberWithin(value: unknown, [least, most]: Range, name: string): number | undefined {
  const number = optionalNumber(value, name);
  return number === undefined ? undefined : Math.min(Math.max(number, least), most);
}

const whole = (value: number | undefined) => value && Math.round(value);

function choice<Choice extends string>(
  value: unknown,
  choices: readonly Choice[],
  name: string,
): Choice | undefined {
  if (isAbsent(value) || value === '') return undefined;
  const text = String(value).trim().toLowerCase();
  const found = choices.find((candidate) => candidate === text);
  if (found === undefined) {
    throw lookFailure(`${name} must be one of ${choices.join(', ')} (got ${JSON.stringify(value)})`);
  }
  return found;
}

function idList(value: unknown, name: string): readonly string[] | undefined {
  if (isAbsent(value)) return undefined;
  const list: unknown = typeof value === 'string' ? [value] : value;
  if (!Array.isArray(list)) throw lookFailure(`${name} must be a list of strings`);
  const texts = list.map((item: unknown) => (isAbsent(item) ? '' : String(item).trim()));
  const ids = [...new Set(texts.filter((text) => text !== ''))];
  if (ids.length > LOOK_LIMITS.maxIds) {
    throw lookFailure(`${name} takes at most ${LOOK_LIMITS.maxIds} items`);
  }
  return ids.length > 0 ? ids : undefined;
}

function requiredNumber(value: unknown, name: string): number {
  const number = optionalNumber(value, name);
  if (number === undefined) throw lookFailure(`${name} must be a number`);
  return number;
}

function point(value: unknown, name: string): Point3 | undefined {
  if (isAbsent(value)) return undefined;
  if (!Array.isArray(value) || value.length !== 3 || value.some(isAbsent)) {
    throw lookFailure(`${name} must be [x, y, z] in metres`);
  }
  const [x, y, z] = value;
  return [requiredNumber(x, `${name}[0]`), requiredNumber(y, `${name}[1]`), requiredNumber(z, `${name}[2]`)];
}

function center(value: unknown, name: string): LookShot['center'] {
  if (isAbsent(value)) return undefined;
  if (!Array.isArray(value) || value.length !== 2) throw lookFailure(`${name} must be [x, y]`);
  return [requiredNumber(value[0], `${name}[0]`), requiredNumber(value[1], `${name}[1]`)];
}

function area(value: unknown, name: string): LookShot['area'] {
  if (isAbsent(value)) return undefined;
  if (!Array.isArray(value) || (value.length !== 4 && value.length !== 6)) {
    throw lookFailure(`${name} must be [minx, miny, maxx, maxy] or [minx, miny, minz, maxx, maxy, maxz]`);
  }
  return value.map((item, place) => requiredNumber(item, `${name}[${place}]`));
}

function textOrIndex(value: unknown): string | number | undefined {
  if (typeof value === 'string') return value.trim() || undefined;
  return Number.isInteger(value) ? Number(value) : undefined;
}

function drawing(value: unknown, name: string): string | number | undefined {
  const found = textOrIndex(value);
  if (found === undefined && !isAbsent(value) && value !== '') {
    throw lookFailure(`${name} must be a drawing's id, reference, name or index`);
  }
  return found;
}

function section(value: unknown, name: string): ShotSection | undefined {
  if (isAbsent(value)) return undefined;
  if (!isRecord(value)) {
    throw lookFailure(`${name} must be {"x": …} or {"y": …} with an optional "look"`);
  }
  const x = optionalNumber(value.x, `${name}.x`);
  const y = optionalNumber(value.y, `${name}.y`);
  if (x !== undefined && y !== undefined) throw lookFailure(`${name} takes x or y, not both`);
  return withoutAbsent({ x, y, look: choice(value.look, LOOK_SIDES, `${name}.look`) });
}

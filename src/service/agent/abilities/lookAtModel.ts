import { extname } from 'node:path';
import {
  type CameraPresetName,
  LOOK_SIDES,
  type LookShot,
  type ShotResult,
} from '../../../shared/records/look';
import { filesNamed, findFile } from '../findFile';
import { code, picture } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { Unable } from '../Turn';
import type { Ability } from './ability';
import { hasWordBeginning } from './namesFitting';

const FILE = '[the|my|this] [model|file] <path>';

const phrases = new Phrases(
  'look at [a|the|my|this] [3D] (model|drawing)',
  `look at ${FILE} with [the] [shots] <shots...>`,
  `look at ${FILE} from [the] <side>`,
  `look at ${FILE}`,
);

/** These words can also refer to a text file, so they only count for model files. */
const shown = new Phrases(
  `(show|display|view) [me] ${FILE} from [the] <side>`,
  `(show|display|view) [me] ${FILE}`,
);

interface LookWish {
  readonly path?: string;
  /** View such as "plan". */
  readonly view?: string;
  /** Side such as "north". */
  readonly side?: string;
  /** JSON list of shots for the tool. */
  readonly shots?: string;
  /** Name with which the file is meant instead, if there is one. Set if no such view is known. */
  readonly otherwise?: string;
}

/** Response of the tool. It has an error if the model couldn't be shown. */
interface Look {
  readonly error?: string;
  readonly shots?: readonly (ShotResult & { readonly path?: string })[];
}

/** Views that can be named, with what else the words say about them. */
const VIEWS: readonly (readonly [name: RegExp, shot: (said: Said, extension: string) => ShotRequest])[] = [
  [/^(?:3d(?: view| model)?|model)$/i, () => ({ view: '3d' })],
  [/^(?:cross[ -])?section$/i, () => ({ view: 'section' })],
  [/^(?:(?<name>north|south|east|west)(?:ern)? )?elevation$/i, elevation],
  [/^elevation from (?:the )?(?<name>north|south|east|west)$/i, elevation],
  [/^drawing$/i, () => ({ view: 'drawing' })],
  [
    /^(?:page|sheet|drawing) (?!.*\s(?:of|in)\s)(?<name>.+)$/i,
    // The drawings of a PDF are called “Page 1” and so on.
    ({ name }, extension) => ({
      view: 'drawing',
      drawing: extension === '.pdf' && /^\d+$/.test(name ?? '') ? `Page ${name}` : name,
    }),
  ],
  [/^(?:floor ?)?plan$/i, () => ({ view: 'plan' })],
  [/^(?:floor ?)?plan of (?:the )?(?<name>.+?)(?: floor| storey)?$/i, plan],
  [/^(?<name>.+?) (?:floor ?)?plan$/i, plan],
];

type Said = Readonly<Record<string, string | undefined>>;
type ShotRequest = Omit<LookShot, 'camera'> & { readonly camera?: CameraPresetName };

function elevation({ name }: Said): ShotRequest {
  const side = LOOK_SIDES.find((each) => each === name?.toLowerCase());
  return { view: 'elevation', ...(side && { side }) };
}

function plan({ name }: Said): ShotRequest {
  return { view: 'plan', ...(name !== undefined && { level: name }) };
}

const SIDES: Readonly<Record<string, CameraPresetName>> = {
  north: 'north',
  south: 'south',
  east: 'east',
  west: 'west',
  northeast: 'iso_ne',
  northwest: 'iso_nw',
  southeast: 'iso_se',
  southwest: 'iso_sw',
  above: 'top',
  top: 'top',
};

const MODEL = /\.(?:ifc|glb|gltf|fbx|3dm|pln|rvt|blend|pdf)$/i;

export const lookAtModel: Ability<LookWish> = {
  id: 'look-at-model',
  icon: 'Box',
  title: 'Look at a model',
  example: 'look at House.ifc',

  understand({ text, files }) {
    const seen = shown.match(text);
    const wish: LookWish | null = seen && MODEL.test(seen.path ?? '') ? seen : phrases.match(text);
    if (!wish) return null;
    const { path = '' } = wish;
    if (looksLikeFile(path)) return { ...wish, ...viewIn(path) };
    const attached = files.find((file) => MODEL.test(file)) ?? files[0];
    if (path === '') return { ...wish, path: attached };
    return shotOf(path, '') ? { ...wish, view: path, path: attached } : null;
  },

  async carryOut({ otherwise, ...given }, turn) {
    const isFile = otherwise !== undefined && (await filesNamed(turn, otherwise)).length > 0;
    const wish: LookWish = isFile ? { path: otherwise } : given;
    const inFront = turn.workplace.openFiles.find((path) => MODEL.test(path));
    const model = wish.path
      ? await findFile(turn, wish.path)
      : (inFront ?? (await findFile(turn, await turn.ask('Which model should I look at?'))));
    if (wish.shots === undefined) requirePossible(wish, turn.workplace.fileNameOf(model));
    const name = code(turn.workplace.nameOf(model));
    const shots = wishedShots(wish, extname(model).toLowerCase());
    await turn.say(`I’ll look at ${name}.`);
    const { error, shots: seen = [] } = await turn.use<Look>(
      'look_at_model',
      { model, shots },
      { purpose: `look at ${name}`, detail: model },
    );
    if (error) throw new Unable(`I couldn’t look at ${name}: ${error}`);
    const other = wish.shots === undefined && otherPicture(wish, seen);
    if (other) throw new Unable(`I can’t find that in ${name}: ${other}`);
    // The notes of an image are for language models, but those of a missing image explain why it is missing.
    const pictures = seen.map(({ title, path, notes = [] }) =>
      path === undefined ? `${name}: ${notes.join('. ')}` : `${name}, ${title}\n\n${picture(path)}`,
    );
    return pictures.join('\n\n');
  },
};

/**
 * Separates the view from the file in words such as "page 3 of Plans.pdf". The longest known view counts, because
 * the name of a file may contain "of" as well.
 */
function viewIn(words: string): Pick<LookWish, 'path' | 'view' | 'otherwise'> {
  const splits = [...words.matchAll(/\s(?:of|in)\s(?:(?:the|my|this)\s)?(?:(?:model|file)\s)?/gi)]
    .map(({ index, 0: between }) => ({
      view: words.slice(0, index),
      path: words.slice(index + between.length),
    }))
    .reverse();
  const known = splits.find(({ view }) => shotOf(view, ''));
  if (known) return known;
  const [last] = splits;
  return last ? { ...last, otherwise: words } : { path: words };
}

function shotOf(view: string, extension: string): ShotRequest | null {
  for (const [name, shot] of VIEWS) {
    const said = name.exec(view.trim());
    if (said) return shot(said.groups ?? {}, extension);
  }
  return null;
}

const cameraOf = (side: string): CameraPresetName | undefined =>
  SIDES[side.toLowerCase().replace(/[\s-]|side$/g, '')];

/** Ends the turn if the user wants to see something that can't be shown alone. */
function requirePossible({ view, side }: LookWish, fileName: string): void {
  const shot = view === undefined ? null : shotOf(view, '');
  if (extname(fileName).toLowerCase() === '.pdf') {
    if (side === undefined && (view === undefined || shot?.view === 'drawing')) return;
    throw new Unable(`I can only show the pages of a PDF. For example: look at page 1 of ${fileName}`);
  }
  const wanted = [...(view === undefined ? [] : [view]), ...(side === undefined ? [] : [`from ${side}`])];
  const isPossible =
    wanted.length < 2 && (view === undefined || shot) && (side === undefined || cameraOf(side));
  if (isPossible) return;
  throw new Unable(
    `I can’t show ${code(wanted.join(' '))} alone. I can show the whole model, also from the north or from above, the floor plan of a storey, a section, an elevation, and a drawing or sheet. For example: look at the floor plan of ${fileName}`,
  );
}

/**
 * Returns a sentence about the picture that the tool has drawn instead of the one that was asked for, or null. The
 * tool accepts parts of names, so it may show "Level 10" for "Level 1".
 */
function otherPicture({ view = '' }: LookWish, seen: readonly ShotResult[]): string | null {
  const { level, drawing } = shotOf(view, '') ?? {};
  const wanted = String(level ?? drawing ?? '');
  for (const { title, notes = [] } of seen) {
    const missing = notes.find((note) => /^level .* not found/.test(note));
    if (missing) return missing;
    if (title && /\p{N}/u.test(wanted) && !hasWordBeginning(title, wanted)) {
      return `there is no ${code(wanted)}, only “${title}”`;
    }
  }
  return null;
}

function wishedShots({ view, side, shots }: LookWish, extension: string): unknown {
  if (shots !== undefined) {
    try {
      return JSON.parse(shots);
    } catch {
      throw new Unable('The shots must be a JSON list, such as `[{"view": "plan", "level": 1}]`.');
    }
  }
  const usual: ShotRequest = { view: extension === '.pdf' ? 'drawing' : '3d' };
  const shot = view === undefined ? usual : shotOf(view, extension);
  // Labels are for language models, which use them to identify elements.
  return [{ ...shot, ...(side !== undefined && { camera: cameraOf(side) }), labels: false }];
}

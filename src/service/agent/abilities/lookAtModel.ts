import { extname } from 'node:path';
import type { LookShot, ShotResult } from '../../../shared/records/look';
import { findFile } from '../findFile';
import { code, picture } from '../markdown';
import { looksLikeFile, Phrases } from '../Phrases';
import { Unable } from '../Turn';
import type { Ability } from './ability';

const phrases = new Phrases(
  'look at [a|the|my|this] [3D] (model|drawing)',
  'look at [the|my|this] [model|file] <path> with [the] [shots] <shots...>',
  'look at [the|my|this] [model|file] <path> from [the] <side>',
  'look at [the|a] <view> (of|in) [the|my|this] [model|file] <path>',
  'look at [the|my|this] [model|file] <path>',
);

/** These words can also refer to a text file, so they only count for model files. */
const shown = new Phrases('(show|display|view) [me] [the|my] [model|file] <path>');

interface LookWish {
  readonly path?: string;
  /** View such as "plan". */
  readonly view?: string;
  /** Side such as "north". */
  readonly side?: string;
  /** JSON list of shots for the tool. */
  readonly shots?: string;
}

/** Response of the tool. It has an error if the model couldn't be shown. */
interface Look {
  readonly error?: string;
  readonly shots?: readonly (ShotResult & { readonly path?: string })[];
}

const VIEWS: readonly (readonly [name: RegExp, shot: LookShot])[] = [
  [/section/i, { view: 'section' }],
  [/elevation/i, { view: 'elevation' }],
  [/drawing|page|sheet/i, { view: 'drawing' }],
  [/plan/i, { view: 'plan' }],
];
const MODEL = /\.(?:ifc|glb|gltf|fbx|3dm|pln|rvt|blend|pdf)$/i;

export const lookAtModel: Ability<LookWish> = {
  id: 'look-at-model',
  icon: 'Box',
  title: 'Look at a model',
  example: 'look at House.ifc',

  understand({ text, files }) {
    const seen = shown.match(text);
    const wish = seen && MODEL.test(seen.path ?? '') ? seen : phrases.match(text);
    if (!wish || (wish.path !== undefined && !looksLikeFile(wish.path))) return null;
    return { ...wish, path: wish.path ?? files[0] };
  },

  async carryOut(wish, turn) {
    const inFront = turn.workplace.openFiles.find((path) => MODEL.test(path));
    const model = wish.path
      ? await findFile(turn, wish.path)
      : (inFront ?? (await findFile(turn, await turn.ask('Which model should I look at?'))));
    const name = code(turn.workplace.nameOf(model));
    const shots = wishedShots(wish, extname(model).toLowerCase());
    await turn.say(`I’ll look at ${name}.`);
    const { error, shots: seen = [] } = await turn.use<Look>(
      'look_at_model',
      { model, shots },
      { purpose: `look at ${name}`, detail: model },
    );
    if (error) throw new Unable(`I couldn’t look at ${name}: ${error}`);
    // The notes of an image are for language models, but those of a missing image explain why it is missing.
    const pictures = seen.map(({ title, path, notes = [] }) =>
      path === undefined ? `${name}: ${notes.join('. ')}` : `${name}, ${title}\n\n${picture(path)}`,
    );
    return pictures.join('\n\n');
  },
};

function wishedShots({ view, side, shots }: LookWish, extension: string): unknown {
  if (shots !== undefined) {
    try {
      return JSON.parse(shots);
    } catch {
      throw new Unable('The shots must be a JSON list, such as `[{"view": "plan", "level": 1}]`.');
    }
  }
  // Labels are for language models, which use them to identify elements.
  if (side !== undefined) return [{ camera: side.replace(/^above$/i, 'top'), labels: false }];
  const named = view === undefined ? undefined : VIEWS.find(([name]) => name.test(view));
  return [{ ...(named?.[1] ?? { view: extension === '.pdf' ? 'drawing' : '3d' }), labels: false }];
}

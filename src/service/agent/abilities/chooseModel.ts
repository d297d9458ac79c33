import { projectProgram } from '../../../shared/cad/programs';
import { foldedText } from '../../../shared/foldedText';
import type { ModelIndexState } from '../../../shared/records/models';
import { bullets, code } from '../markdown';
import { HOW_TO_INDEX, offerIndex } from '../offerIndex';
import { looksLikeFile } from '../Phrases';
import { type Turn, Unable } from '../Turn';

interface IndexedModel {
  readonly model: string;
  /** Program that the model belongs to. */
  readonly app: string;
  readonly usable: boolean;
  readonly state: ModelIndexState;
  /** Whether the user chose to continue without an index of this model. */
  readonly skipped?: boolean;
  readonly stage?: string;
  /** Reason why the model can't be indexed now. */
  readonly error?: string;
}

interface IndexStatus {
  readonly error?: string;
  readonly indexing?: 'off';
  readonly models?: readonly IndexedModel[];
}

interface Question {
  /** Name of a model, or of a storey or room in it. */
  readonly place?: string | undefined;
  /** Paths of the attached files. */
  readonly attached?: readonly string[] | undefined;
}

interface ChosenModel extends IndexedModel {
  /** Storey or room that the question names. */
  readonly place?: string | undefined;
}

const IN_PROGRESS: ReadonlySet<ModelIndexState> = new Set(['queued', 'building', 'syncing']);

const isSamePath = (one: string, other: string) => foldedText(one) === foldedText(other);

/**
 * Returns the model that a question is about: the one it names, the attached one, the one last chosen in this chat,
 * or the one in the visible tab, in this order. Asks the user if none of these is known.
 */
export async function chooseModel(turn: Turn, question: Question): Promise<ChosenModel> {
  const { place, attached = [] } = question;
  if (place !== undefined && looksLikeFile(place)) requireIndexable(place);
  const models = await indexedModels(turn);
  const { workplace } = turn;
  // Models in different folders may have the same name.
  const nameOf = ({ model }: IndexedModel) => workplace.nameOf(model);
  const isCalled = (model: IndexedModel, written: string) =>
    [model.model, nameOf(model), workplace.fileNameOf(model.model)]
      .flatMap((name) => [name, name.replace(/\.\w+$/, '')])
      .some((name) => foldedText(name) === foldedText(written.trim()));
  const unknown = (written: string) => {
    const names = models.filter(({ usable }) => usable).map((model) => code(nameOf(model)));
    return new Unable(
      `There is no indexed model ${code(written)}. The indexed models are:\n\n${bullets(names)}`,
    );
  };

  const named = place === undefined ? [] : models.filter((model) => isCalled(model, place));
  const wanted =
    named.length > 0 ? named : attachedModels(models, attached, (path) => unknown(workplace.nameOf(path)));
  const candidates = wanted.length > 0 ? wanted : models;
  const usable = candidates.filter((model) => model.usable);
  if (usable.length === 0) throw notIndexed(candidates, nameOf);
  if (named.length === 0 && place !== undefined && looksLikeFile(place)) throw unknown(place);

  const at = (path: string | undefined) =>
    path === undefined ? undefined : usable.find(({ model }) => isSamePath(model, path));
  const known =
    (usable.length === 1 ? usable[0] : at(turn.chosenModel)) ??
    (wanted.length === 0 ? at(workplace.openFiles[0]) : undefined);
  const rest = named.length > 0 ? undefined : place;
  if (known) {
    if (wanted.length > 0) turn.chooseModel(known.model);
    return { ...known, place: rest };
  }
  const written = await turn.ask('Which model do you mean?', usable.map(nameOf));
  const chosen =
    usable.find((model) => nameOf(model) === written) ?? usable.find((model) => isCalled(model, written));
  if (!chosen) throw unknown(written);
  turn.chooseModel(chosen.model);
  return { ...chosen, place: rest };
}

function requireIndexable(file: string): void {
  if (projectProgram(file) !== null) return;
  throw new Unable(
    `${code(file)} can’t be indexed, so I can’t count anything in it. Only Archicad, Revit and Rhino models can.`,
  );
}

/** Returns the project's models with the state of their indexes. Offers to index them if that hasn't been done. */
async function indexedModels(turn: Turn): Promise<readonly IndexedModel[]> {
  const purpose = 'look at the indexes of the models';
  const status = await turn.use<IndexStatus>('model_index_status', {}, { purpose, detail: 'models' });
  if (status.error) throw new Unable(status.error);
  if (status.indexing === 'off') {
    await offerIndex(turn);
    return indexedModels(turn);
  }
  if (status.models && status.models.length > 0) return status.models;
  throw new Unable(
    'This project contains no Archicad, Revit or Rhino models, and other models can’t be indexed.',
  );
}

/** Returns the models among the attached files. Throws if one of these files can't be queried. */
function attachedModels(
  models: readonly IndexedModel[],
  attached: readonly string[],
  unknown: (path: string) => Unable,
): readonly IndexedModel[] {
  return attached.map((path) => {
    requireIndexable(path);
    const found = models.find(({ model }) => isSamePath(model, path));
    if (!found) throw unknown(path);
    return found;
  });
}

/** Explains why none of these models can be queried. */
function notIndexed(models: readonly IndexedModel[], nameOf: (model: IndexedModel) => string): Unable {
  const isInProgress = models.some(({ state, skipped }) => IN_PROGRESS.has(state) && !skipped);
  const reasons = models.map((model) => `${nameOf(model)}: ${model.error ?? model.stage ?? model.state}`);
  const wasSkipped = models.some(({ skipped }) => skipped);
  return new Unable(
    [
      isInProgress ? 'Still being indexed:' : 'Couldn’t be indexed:',
      bullets(reasons),
      ...(wasSkipped ? [`Indexing was skipped. ${HOW_TO_INDEX}`] : []),
    ].join('\n\n'),
  );
}

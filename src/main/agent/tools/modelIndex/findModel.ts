import { basename } from 'node:path';
import { upperGuids } from '../../../../shared/cad/archicad/guids';
import { foldedText } from '../../../../shared/foldedText';
import type { ModelIndexState } from '../../../../shared/records/models';
import type { ToolExecContext } from '../../../../shared/records/tools';
import type { IndexedModel, ModelIndex } from '../../../modelIndex/modelIndex';
import type { FunctionTool } from '../tool';

/** The functions of the model index that the agent's tools use. */
export type IndexReading = Pick<
  ModelIndex,
  | 'addProjectModels'
  | 'indexedModels'
  | 'findModels'
  | 'projectIndexingOff'
  | 'index'
  | 'status'
  | 'ensureFresh'
  | 'query'
>;

/** An error whose message is returned to the agent as the tool's output. */
export class ModelQueryError extends Error {
  override readonly name = 'ModelQueryError';

  constructor(
    message: string,
    /** State of an index that can't be queried; `off` if the project has none. */
    readonly indexing?: ModelIndexState | 'off',
  ) {
    super(message);
  }
}

/**
 * Maximum size of one response in bytes. Agents can't read much more, and transferring it would block other
 * work.
 */
export const MAX_BYTES = 4 * 1024 * 1024;

export const INDEXING_OFF_NOTE =
  'Indexing is off for this project: the user chose to skip it. Read the model live with native_test.';

type Project = Pick<ToolExecContext, 'project_id'>;

/** Returns a tool that returns the message of a `ModelQueryError` as its output. */
export const telling =
  <Argument extends string>(tool: FunctionTool<Argument>): FunctionTool<Argument> =>
  async (...given) => {
    try {
      return await tool(...given);
    } catch (error) {
      if (!(error instanceof ModelQueryError)) throw error;
      const { message, indexing } = error;
      return { output: { error: message, ...(indexing && { indexing }) } };
    }
  };

/** Returns the models of the run's project. Searches for new models if `refresh` is set or none are known. */
export async function projectModelsOf(
  index: IndexReading,
  { project_id }: Project,
  refresh = false,
): Promise<readonly IndexedModel[]> {
  if (!project_id) throw new ModelQueryError('This run has no project, so there is no model index.');
  const known = index.indexedModels(project_id);
  if (!refresh && known.length > 0) return known;
  await index.addProjectModels(project_id);
  return index.indexedModels(project_id);
}

/**
 * Finds models by their path, file name, name without extension, or a part of the file name, in this order.
 */
function findModelsByName(models: readonly IndexedModel[], given: string): readonly IndexedModel[] {
  const name = foldedText(given);
  const fileName = ({ path }: IndexedModel) => foldedText(basename(path));
  const isCalled = (model: IndexedModel) => fileName(model).replace(/\.\w+$/, '') === name;
  const isPart = (model: IndexedModel) => fileName(model).includes(name);
  // A part of a name may match several models, and not all of them can be queried yet.
  const usable = models.filter(({ status }) => status.usable);
  const attempts = [
    models.filter(({ path }) => path === given),
    models.filter(({ path }) => foldedText(path) === name),
    models.filter((model) => fileName(model) === name),
    ...[isCalled, isPart].flatMap((fits) => [usable.filter(fits), models.filter(fits)]),
  ];
  return attempts.find((found) => found.length > 0) ?? [];
}

/** Returns the model that the agent means. Throws if there is none, or if its index can't be queried yet. */
export async function resolveIndexedModel(
  index: IndexReading,
  project: Project,
  given: unknown,
): Promise<IndexedModel> {
  const name = typeof given === 'string' ? given.trim() : '';
  let models = await projectModelsOf(index, project);
  if (models.length === 0) throw await noModels(index, project);
  let found = name ? findModelsByName(models, name) : models;
  if (!name && models.length > 1) {
    throw new ModelQueryError(`The project has ${models.length} models; pass \`model\`: ${pathsOf(models)}`);
  }
  if (found.length === 0) {
    models = await projectModelsOf(index, project, true);
    found = findModelsByName(models, name);
  }
  if (found.length > 1) {
    throw new ModelQueryError(`Several models match ${name}; pass the path as \`model\`: ${pathsOf(found)}`);
  }
  const [model] = found;
  if (!model) throw new ModelQueryError(`No indexed model matches ${name}. Models: ${pathsOf(models)}`);
  const { usable, state, stage, error } = model.status;
  if (usable) return model;
  const why = [state, stage, error].filter(Boolean).join(': ');
  throw new ModelQueryError(
    `The index of ${basename(model.path)} is not usable yet (${why}). Read the model live with native_test meanwhile.`,
    state,
  );
}

/**
 * Returns an id in the notation of the model's index. Scripts in Archicad return GUIDs in a different
 * notation.
 */
export const idAsIndexed = ({ status }: IndexedModel, id: string): string =>
  status.app === 'archicad' ? upperGuids(id) : id;

const pathsOf = (models: readonly IndexedModel[]): string => models.map(({ path }) => path).join(', ');

async function noModels(index: IndexReading, { project_id }: Project): Promise<ModelQueryError> {
  const isOff = await index.projectIndexingOff(project_id ?? '');
  if (isOff) return new ModelQueryError(INDEXING_OFF_NOTE, 'off');
  return new ModelQueryError('This project has no indexed models (no .rvt or .pln found in its folders).');
}

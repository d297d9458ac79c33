import type { ModelPatch } from '../../../shared/cad/live';
import { readFileBytes } from '../../app/files/fileBytes';
import { pathExtension } from '../../app/tabs/tabKinds';
import { loaderForPath } from '../../models/loading/loaderForPath';
import type { PreparedModel } from '../../models/preparedModel';

/** Applies patches to an exported model: changed and deleted shapes are removed, and new ones are added. */
export async function withPatches(
  model: PreparedModel,
  patches: readonly ModelPatch[],
): Promise<PreparedModel> {
  let patched = model;
  for (const patch of patches) patched = await withPatch(patched, patch);
  return patched;
}

async function withPatch(model: PreparedModel, patch: ModelPatch): Promise<PreparedModel> {
  const { path, ids, empty, removed } = patch;
  const removedIds = new Set([...ids, ...empty, ...removed]);
  const objects = new Map(model.objectsByElement);
  for (const id of removedIds) {
    for (const object of objects.get(id) ?? []) object.removeFromParent();
    objects.delete(id);
  }
  const remaining = model.elements.filter(({ id }) => !removedIds.has(id));
  const loader = ids.length > 0 ? loaderForPath(pathExtension(path)) : undefined;
  if (!loader) return { ...model, elements: remaining, objectsByElement: objects };

  const added = await loader.load(await readFileBytes(path), { path });
  model.root.add(added.root);
  return {
    ...model,
    elements: [...remaining, ...added.elements],
    objectsByElement: new Map([...objects, ...added.objectsByElement]),
    meshCount: model.meshCount + added.meshCount,
    warnings: [...new Set([...model.warnings, ...added.warnings])],
    dispose() {
      added.dispose();
      model.dispose();
    },
  };
}

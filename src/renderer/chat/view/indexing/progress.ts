import type { ModelIndexEntryStatus, PluginHold } from '../../../../shared/records/models';

type Models = readonly ModelIndexEntryStatus[];

const APPS: Readonly<Record<string, string>> = {
  revit: 'Revit',
  archicad: 'Archicad',
  civil3d: 'Civil 3D',
  navisworks: 'Navisworks',
  ifc: 'the IFC reader',
  rhino: 'Rhino',
};

/** Whether nothing is left to do for a model. A skipped one keeps its last state. */
const isOver = ({ state, skipped }: ModelIndexEntryStatus): boolean =>
  skipped === true || state === 'ready' || state === 'skipped';

/** Returns the progress from 0 to 100 over all models whose size is known. */
export function indexPercent(models: Models): number {
  let done = 0;
  let all = 0;
  for (const model of models) {
    done += isOver(model) ? (model.total ?? 1) : model.done;
    all += model.total ?? (isOver(model) ? 1 : 0);
  }
  return all === 0 ? 0 : Math.min(100, Math.max(0, Math.round((done / all) * 100)));
}

const unfinished = (models: Models): Models => models.filter((model) => !isOver(model));

/** Returns null if the time is unknown. */
export function timeLeft(models: Models): string | null {
  const seconds = unfinished(models).flatMap(({ state, etaS }) =>
    etaS !== null && ['queued', 'building', 'syncing'].includes(state) ? [etaS] : [],
  );
  if (seconds.length === 0) return null;
  const longest = Math.max(...seconds);
  if (longest < 60) return 'less than a minute left';
  const minutes = Math.round(longest / 60);
  return minutes === 1 ? 'about a minute left' : `about ${minutes} minutes left`;
}

export function currentModel(models: Models): ModelIndexEntryStatus | undefined {
  const left = unfinished(models);
  return (
    left.find(({ state }) => state === 'building' || state === 'syncing') ??
    left.find(({ state }) => state === 'queued')
  );
}

/** Returns the models whose indexing can't continue at the moment. */
export const stalledModels = (models: Models): Models =>
  unfinished(models).filter(({ state }) => state === 'waiting' || state === 'failed');

export function stalledMessage({ error, state, app }: ModelIndexEntryStatus): string {
  return error ?? (state === 'failed' ? 'Indexing failed' : `Waiting for ${APPS[app] ?? 'the app'}`);
}

export const PLUGIN_LABELS: Readonly<Record<string, string>> = {
  archicad: 'Archicad plugin',
  revit: 'Revit plugin',
  rhino: 'Rhino plugin',
};

/** Explains why models can't be indexed on this computer. */
export function pluginNeedText({ plugin, files }: PluginHold): string {
  const reason = plugin === 'revit' ? 'Revit runs on Windows only' : 'This plugin cannot be installed here';
  const models = files.length === 1 ? 'this model' : 'these models';
  return `${reason}, so ${models} cannot be indexed on this computer.`;
}

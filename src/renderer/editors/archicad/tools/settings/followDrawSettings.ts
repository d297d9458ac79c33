import { archicadPluginSupports } from '../../../../../shared/cad/archicad/plugin';
import type { PlanLayer } from '../../../../../shared/cad/plan';
import { isRecord } from '../../../../../shared/isRecord';
import { Owner, type Stop } from '../../../../../shared/lifecycle';
import { recordsInPlace } from '../../../../../shared/read';
import { keptSettings } from '../../../../app/settings/keptSettings';
import { elementRefs, readArchicad } from '../../archicadReads';
import type { ArchicadEditorState, ArchicadEditorStore, DrawSettings } from '../../editorTypes';
import { TOOLS, toolOf } from '../table';
import type { PlacedElements } from '../toolSession';

type Fields = Readonly<Record<string, unknown>>;
type ByTool = Readonly<Record<string, DrawSettings>>;

const SAVE_AFTER_MS = 400;
const MAX_PROJECTS = 40;
/** Element types whose defaults only newer plugins can return. */
const MODEL_TYPES = ['Shell', 'Stair', 'Railing', 'CurtainWall', 'Morph', 'Skylight'];

/** Stored settings of each project, with the last used project first. */
const KEPT = keptSettings({
  projects: [
    'ui.archicad.toolSettings',
    (stored): Readonly<Record<string, ByTool>> =>
      mapRecord(stored, (tools) => mapRecord(tools, drawSettingsIn)),
  ],
});

/** Reads all entries of a stored record and omits invalid ones. */
function mapRecord<Value>(stored: unknown, read: (entry: unknown) => Value | null): Record<string, Value> {
  const entries = Object.entries(isRecord(stored) ? stored : {});
  return Object.fromEntries(
    entries.flatMap(([name, entry]) => {
      const value = read(entry);
      return value === null ? [] : [[name, value]];
    }),
  );
}

function drawSettingsIn(stored: unknown): DrawSettings | null {
  const { method, values, layer } = isRecord(stored) ? stored : {};
  if (typeof method !== 'string' || !isRecord(values)) return null;
  const { index, guid } = isRecord(layer) ? layer : {};
  const isLayer = typeof index === 'number' && typeof guid === 'string';
  return { method, values, ...(isLayer && { layer: { index, guid } }) };
}

/** Stores the tool settings of a project, and keeps Archicad's own defaults up to date. */
export function followDrawSettings(store: ArchicadEditorStore, placed: PlacedElements): Stop {
  const { src } = store.getState();
  const owner = new Owner(`tool settings of ${src}`);
  owner.own(keepDrawSettings(src, store));
  owner.own(followToolDefaults(src, store, placed));
  return owner.end;
}

function keepDrawSettings(src: string, store: ArchicadEditorStore): Stop {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isEnded = false;

  function save(): void {
    timer = undefined;
    const { drawSettings } = store.getState();
    void KEPT.change('projects', ({ [src]: before, ...others }) => {
      // Keeps the settings that another tab of the project has stored.
      const own: readonly [string, ByTool] = [src, { ...before, ...drawSettings }];
      return Object.fromEntries([own, ...Object.entries(others)].slice(0, MAX_PROJECTS));
    }).catch((error: unknown) => console.error('The tool settings could not be saved', error));
  }

  const unsubscribe = store.subscribe((now, before) => {
    if (now.drawSettings !== before.drawSettings || now.plan?.layers !== before.plan?.layers) {
      for (const [tool, settings] of Object.entries(now.drawSettings)) {
        const current = withCurrentLayer(settings, now.plan?.layers ?? []);
        if (current !== settings) store.getState().setDrawSettings(tool, current);
      }
    }
    if (now.drawSettings === before.drawSettings) return;
    clearTimeout(timer);
    timer = setTimeout(save, SAVE_AFTER_MS);
  });
  void KEPT.load().then(
    ({ projects: { [src]: kept } }) => {
      // Settings changed in the meantime take precedence.
      if (kept && !isEnded) store.getState().restoreDrawSettings(kept);
    },
    () => {},
  );
  return () => {
    isEnded = true;
    unsubscribe();
    if (timer === undefined) return;
    clearTimeout(timer);
    save();
  };
}

/**
 * Returns the settings with the current number of their layer, or without a layer if it was deleted. A newly
 * chosen layer is remembered with its GUID.
 */
function withCurrentLayer(settings: DrawSettings, layers: readonly PlanLayer[]): DrawSettings {
  const { method, values, layer } = settings;
  const { layerIndex, ...others } = values;
  // The list is empty if Archicad could not return it.
  if (typeof layerIndex !== 'number' || layers.length === 0) return settings;
  const numbered = layers.find(({ index }) => index === layerIndex);
  if (layer?.index !== layerIndex) {
    return numbered ? { ...settings, layer: { index: layerIndex, guid: numbered.guid } } : settings;
  }
  if (numbered?.guid === layer.guid) return settings;
  const moved = layers.find(({ guid }) => guid === layer.guid);
  if (!moved) return { method, values: others };
  const { index, guid } = moved;
  return { method, values: { ...others, layerIndex: index }, layer: { index, guid } };
}

function followToolDefaults(src: string, store: ArchicadEditorStore, placed: PlacedElements): Stop {
  const version = ({ live }: ArchicadEditorState) =>
    live?.state === 'live' ? live.addon?.version : undefined;
  /** Returns a key that changes when Archicad's defaults must be read again. */
  const occasion = (state: ArchicadEditorState) =>
    [
      version(state),
      state.drawTool,
      toolInSettings(state),
      !canReadAll(version(state)) && placed.getState().ids.at(-1),
    ].join();
  let latest = 0;

  async function read(state: ArchicadEditorState): Promise<void> {
    const run = ++latest;
    const found = canReadAll(version(state))
      ? await readAll(src, version(state))
      : await readLastPlaced(src, state, placed.getState().ids.at(-1));
    if (run === latest && Object.keys(found).length > 0) {
      store.getState().setToolDefaults(found);
    }
  }

  let last = occasion(store.getState());
  const readIfChanged = () => {
    const state = store.getState();
    const now = occasion(state);
    if (now === last) return;
    last = now;
    if (version(state) !== undefined) void read(state);
  };
  const stops = [store.subscribe(readIfChanged), placed.subscribe(readIfChanged)];
  return () => {
    latest++;
    for (const stop of stops) stop();
  };
}

/** Returns the tool whose settings dialog is open. */
const toolInSettings = ({ dialog }: ArchicadEditorState) =>
  dialog?.id === 'toolSettings' ? dialog.tool : null;

const canReadAll = (version: string | undefined) => archicadPluginSupports(version, 'elementDefaults');

async function readAll(src: string, version: string | undefined): Promise<Readonly<Record<string, Fields>>> {
  const knowsModels = archicadPluginSupports(version, 'modelDefaults');
  const defaultsTypes = TOOLS.flatMap(({ draws }) => draws?.defaultsType ?? []);
  const elementTypes = [...new Set(defaultsTypes)].filter(
    (type) => knowsModels || !MODEL_TYPES.includes(type),
  );
  const defaults = recordsInPlace(
    (await readArchicad(src, 'GetElementDefaults', { elementTypes }))?.defaults,
  );
  return Object.fromEntries(
    TOOLS.flatMap(({ tool, draws }) => {
      const entry = draws?.defaultsType ? defaults[elementTypes.indexOf(draws.defaultsType)] : undefined;
      return entry && !entry.error ? [[tool, entry]] : [];
    }),
  );
}

/**
 * Reads the defaults from the element that was placed last, because older plugins can't return them directly.
 */
async function readLastPlaced(
  src: string,
  state: ArchicadEditorState,
  last: string | undefined,
): Promise<Readonly<Record<string, Fields>>> {
  const tool = toolOf(state.drawTool ?? toolInSettings(state));
  if (!tool?.draws?.defaultsType || last === undefined) return {};
  const answer = await readArchicad(src, 'GetDetailsOfElements', { elements: elementRefs([last]) });
  const [entry] = recordsInPlace(answer?.detailsOfElements);
  return entry && !entry.error && entry.type === tool.draws.defaultsType ? { [tool.tool]: entry } : {};
}

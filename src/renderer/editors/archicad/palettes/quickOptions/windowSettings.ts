import { toast } from 'sonner';
import { designOptionCombinationsIn } from '../../../../../shared/cad/archicad/answers/designOptions';
import { guidOf } from '../../../../../shared/cad/archicad/guids';
import type { ArchicadUiRequest } from '../../../../../shared/cad/archicad/link';
import { Notice } from '../../../../../shared/lifecycle';
import { filledOr, recordsOf, textOr } from '../../../../../shared/read';
import { coreErrorMessage } from '../../../../app/backend/coreErrorMessage';
import { type AttributeChoice, readArchicad, readAttributeChoices } from '../../archicadReads';
import type { ArchicadEditorStore } from '../../editorTypes';
import { activeView } from '../../store/readers';

type Fields = Readonly<Record<string, unknown>>;

/** The values that a setting of Archicad's window can have, and the current one. */
export interface SettingChoices {
  readonly choices: readonly AttributeChoice[];
  readonly current: string | null;
  /** Whether the current value could not be read. The choices are known without Archicad. */
  readonly unread?: boolean;
}

/** A display setting of Archicad's own window. It doesn't change the project. */
export interface WindowSetting<Id extends string = string> {
  readonly id: Id;
  readonly label: string;
  readonly note?: string;
  /** Question that is asked before the change. */
  readonly confirm?: { readonly title: string; readonly description: string };
  /** Whether reading takes Archicad too long to be repeated for each view. */
  readonly isSlow?: boolean;
  /** Returns null if Archicad does not respond. */
  readonly load: (path: string) => Promise<SettingChoices | null>;
  readonly request: (value: string) => ArchicadUiRequest;
}

const DRAWING_SCALES = [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, 2000];

const STRUCTURE_DISPLAY_CHOICES = [
  { value: 'EntireStructure', label: 'Entire Model' },
  { value: 'CoreOnly', label: 'Core Only' },
  { value: 'WithoutFinishes', label: 'Without Finishes' },
  { value: 'StructureOnly', label: 'Structure Only' },
];

const MAIN_MODEL_ONLY = { value: 'main-model-only', label: 'Main Model Only' };

/** Returns choices for items that Archicad identifies by name. */
const namesIn = (answer: Fields | null, list: string): readonly AttributeChoice[] =>
  recordsOf(answer?.[list]).flatMap((entry) => {
    const name = filledOr(entry.name, null);
    return name === null ? [] : [{ value: name, label: name }];
  });

const itemsIn = (answer: Fields | null, list: string, id: string): readonly AttributeChoice[] =>
  recordsOf(answer?.[list]).flatMap((entry) => {
    const value = guidOf(entry[id]);
    return value === null ? [] : [{ value, label: textOr(entry.name, '') }];
  });

const settingList = <const Id extends string>(settings: readonly WindowSetting<Id>[]) => settings;

const windowSettings = settingList([
  {
    id: 'qo.layerCombination',
    label: 'Layer Combination',
    note: "Archicad's layer settings change for the window; the layers this tab hides stay hidden.",
    async load(path) {
      const [choices, now] = await Promise.all([
        readAttributeChoices(path, 'LayerCombination', {
          command: 'GetLayerCombinations',
          list: 'layerCombinations',
          item: 'layerCombination',
        }),
        readArchicad(path, 'GetCurrentLayerCombination'),
      ]);
      return { choices, current: guidOf(now?.layerCombinationId) };
    },
    request: (attributeId) => ({ route: 'layer_combination', body: { attributeId } }),
  },
  {
    id: 'qo.archicadScale',
    label: 'Drawing Scale',
    async load(path) {
      const now = await readArchicad(path, 'GetCurrentWindowDrawingScale');
      if (!now) return null;
      const current = Math.round(Number(now.scale)) || null;
      const scales = new Set([...DRAWING_SCALES, ...(current === null ? [] : [current])]);
      return {
        choices: [...scales]
          .sort((a, b) => a - b)
          .map((scale) => ({ value: `${scale}`, label: `1:${scale}` })),
        current: current === null ? null : `${current}`,
      };
    },
    request: (scale) => ({ route: 'scale', body: { scale: Number(scale) } }),
  },
  {
    id: 'qo.structure',
    label: 'Partial Structure Display',
    note: "Archicad's own Undo does not take this back; choose Entire Model to return.",
    async load(path) {
      const now = await readArchicad(path, 'GetStructureDisplay');
      return {
        choices: STRUCTURE_DISPLAY_CHOICES,
        current: filledOr(now?.structureDisplay, null),
        unread: now === null,
      };
    },
    request: (structureDisplay) => ({ route: 'structure_display', body: { structureDisplay } }),
  },
  {
    id: 'qo.penSet',
    label: 'Pen Set',
    confirm: {
      title: 'Change the pen set?',
      description:
        "Archicad's window stops following the pen set of the view it was opened from (its link to the saved view is dropped).",
    },
    async load(path) {
      const [choices, now] = await Promise.all([
        readAttributeChoices(path, 'PenTable', {
          command: 'GetPenTables',
          list: 'penTables',
          item: 'penTable',
        }),
        readArchicad(path, 'GetCurrentPenTable'),
      ]);
      return { choices, current: guidOf(now?.attributeId) };
    },
    request: (attributeId) => ({ route: 'pen_set', body: { attributeId } }),
  },
  {
    id: 'qo.mvo',
    label: 'Model View Options',
    async load(path) {
      const [all, now] = await Promise.all([
        readArchicad(path, 'GetModelViewOptions'),
        readArchicad(path, 'GetCurrentModelViewOption'),
      ]);
      return {
        choices: namesIn(all, 'modelViewOptions'),
        // Without a match, the window uses settings that were never saved.
        current: now?.matchesCombination === false ? null : filledOr(now?.name, null),
      };
    },
    request: (name) => ({ route: 'model_view_options', body: { name } }),
  },
  {
    id: 'qo.renovation',
    label: 'Renovation Filter',
    async load(path) {
      const [all, now] = await Promise.all([
        readArchicad(path, 'GetRenovationFilters'),
        readArchicad(path, 'GetActiveRenovationFilter'),
      ]);
      if (!all) return null;
      return {
        choices: itemsIn(all, 'renovationFilters', 'renovationFilterId'),
        current: guidOf(now?.renovationFilterId),
      };
    },
    request: (attributeId) => ({ route: 'renovation_filter', body: { attributeId } }),
  },
  {
    id: 'qo.designOption',
    label: 'Design Option',
    note: 'The combination of design options this window shows.',
    isSlow: true,
    async load(path) {
      const [all, now] = await Promise.all([
        readArchicad(path, 'GetDesignOptionCombinations'),
        readArchicad(path, 'GetDesignOptionCombinationOfWindow'),
      ]);
      if (!all) return null;
      const combinations = designOptionCombinationsIn(all).map(({ guid, name }) => ({
        value: guid,
        label: name,
      }));
      const isMainModel = now?.status === 'MainModelOnly';
      return {
        choices: [MAIN_MODEL_ONLY, ...combinations],
        current: guidOf(now?.designOptionCombinationId) ?? (isMainModel ? MAIN_MODEL_ONLY.value : null),
      };
    },
    request: (attributeId) => ({ route: 'design_option_combination', body: { attributeId } }),
  },
  {
    id: 'qo.override',
    label: 'Graphic Override',
    async load(path) {
      const [all, now] = await Promise.all([
        readArchicad(path, 'GetGraphicOverrideCombinations'),
        readArchicad(path, 'GetActiveGraphicalOverrideCombination'),
      ]);
      return { choices: namesIn(all, 'graphicOverrideCombinations'), current: filledOr(now?.name, null) };
    },
    request: (name) => ({ route: 'graphic_override', body: { name } }),
  },
]);

export type WindowSettingId = (typeof windowSettings)[number]['id'];

export function windowSettingOf(id: WindowSettingId): WindowSetting {
  const setting = windowSettings.find((known) => known.id === id);
  if (!setting) throw new Error(`No window setting ${id}`);
  return setting;
}

/** Notifies after a setting was changed from here, because that may have changed other settings. */
export const settingsChanged = new Notice();

/** Changes a setting in Archicad's window, which switches to the story of the active tab first. */
export function applyWindowSetting(
  store: ArchicadEditorStore,
  setting: WindowSetting,
  choice: AttributeChoice,
  onApplied?: () => void,
): void {
  const { confirm } = setting;
  const apply = () => sendWindowSetting(store, setting, choice, onApplied);
  if (confirm) store.getState().ask({ ...confirm, confirmLabel: 'Change', onConfirm: apply });
  else void apply();
}

async function sendWindowSetting(
  store: ArchicadEditorStore,
  { label, request }: WindowSetting,
  choice: AttributeChoice,
  onApplied?: () => void,
): Promise<void> {
  const state = store.getState();
  const view = activeView(state);
  const { route, body } = request(choice.value);
  const answer = await dolva.archicad
    .ui(state.src, { route, body: { ...body, ...(view?.kind === 'plan' && { storyIndex: view.story }) } })
    .catch((error: unknown) => ({ ok: false as const, message: coreErrorMessage(error) }));
  if (!answer.ok) {
    toast.error(answer.message || `Archicad did not change the ${label.toLowerCase()}.`);
    return;
  }
  if (route === 'scale' && view?.kind === 'plan') state.setWindowScale(Number(choice.value));
  settingsChanged.emit();
  onApplied?.();
  toast.message(`${label}: ${choice.label} in Archicad's window.`);
}

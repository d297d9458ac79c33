import type {
  ArchicadCallAnswer,
  ArchicadReadRequest,
  ArchicadUiRequest,
  ArchicadUiRoute,
} from '../../shared/cad/archicad/link';
import { numberOr, recordsOf } from '../../shared/read';
import type { LockPriority } from '../cad/requests/PortLocks';
import { ArchicadBridgeError, COMMAND_MS, elementsOf, officialCall, tapirCall } from './bridge';
import type { ArchicadInstances } from './instances';
import { notOpenMessage } from './waitTexts';

const NOT_OPEN_CODES = { closed: 'offline', waiting: 'user_input', unreachable: 'timeout' } as const;

const MIN_TIMEOUT_MS = 1000;
const MAX_TIMEOUT_MS = 180_000;

/** Reads for data that the user is waiting to see. They have priority over background tasks. */
const HASTY_READS: ReadonlySet<string> = new Set([
  'GetDetailsOfElements',
  'GetDimensionData',
  'GetPropertyValuesOfElements',
  'GetClassificationsOfElements',
  'GetCategoryValuesOfElements',
  'GetGDLParametersOfElements',
  'GetMarkerParametersOfElements',
  'GetSelectedElements',
  'GetFavoritePreviewImage',
  'GetFavoritesByType',
  'GetFavoriteFolders',
  'GetReservationStatusOfElements',
  'GetGroupsOfElements',
  'GetSuspendGroupsMode',
  'GetCurrentLayerCombination',
  'GetCurrentPenTable',
  'GetCurrentModelViewOption',
  'GetActiveGraphicalOverrideCombination',
  'GetStructureDisplay',
  'GetCurrentWindowDrawingScale',
]);

type Fields = Readonly<Record<string, unknown>>;
type Body = NonNullable<ArchicadUiRequest['body']>;
/** Runs a command of the add-on. */
type Run = (command: string, parameters?: Fields) => Promise<Fields>;
type Route = (run: Run, body: Body) => Promise<unknown>;

const guid = (text: string | undefined) => ({ guid: text });
const elements = ({ guids }: Body) => ({ elements: elementsOf(guids ?? []) });

const showStory: Route = (run, { storyIndex }) =>
  run('ChangeWindow', { windowType: 'FloorPlan', storyIndex: numberOr(storyIndex, 0) });

async function unselectAll(run: Run): Promise<Fields> {
  const { elements, selectedElements } = await run('GetSelectedElements');
  return run('ChangeSelectionOfElements', {
    removeElementsFromSelection: recordsOf(elements ?? selectedElements),
  });
}

/**
 * Returns a route that changes a setting of the active window. If the setting is meant for another story,
 * that story is shown first.
 */
const windowSetting =
  (command: string, parameters: (body: Body) => Fields): Route =>
  async (run, body) => {
    if (typeof body.storyIndex === 'number') await showStory(run, body);
    return run(command, parameters(body));
  };

const ROUTES: Readonly<Record<ArchicadUiRoute, Route>> = {
  async select(run, body) {
    if (body.add !== true) await unselectAll(run).catch(() => {});
    return run('ChangeSelectionOfElements', { addElementsToSelection: elements(body).elements });
  },
  deselect: (run, body) =>
    body.guids?.length
      ? run('ChangeSelectionOfElements', { removeElementsFromSelection: elements(body).elements })
      : run('DeselectAll').catch(() => unselectAll(run)),
  zoom: (run, body) => run('ZoomToElements', elements(body)).catch(() => run('FitInWindow', elements(body))),
  show_3d: (run, body) => run('ShowElementsIn3D', elements(body)),
  activate_story: showStory,
  suspend_groups: (run, { suspend }) => run('SetSuspendGroupsMode', { suspendGroups: suspend === true }),

  layer_combination: windowSetting('ActivateLayerCombination', ({ attributeId }) => ({
    attributeId: guid(attributeId),
  })),
  model_view_options: windowSetting('SetCurrentModelViewOption', ({ name }) => ({ name })),
  graphic_override: windowSetting('SetActiveGraphicalOverrideCombination', ({ name }) => ({ name })),
  pen_set: windowSetting('SetCurrentPenTable', ({ attributeId, name }) =>
    attributeId ? { attributeId: guid(attributeId) } : { name },
  ),
  structure_display: windowSetting('SetStructureDisplay', ({ structureDisplay }) => ({ structureDisplay })),
  renovation_filter: windowSetting('SetActiveRenovationFilter', ({ attributeId }) => ({
    renovationFilterId: guid(attributeId),
  })),
  design_option_combination: windowSetting('SetDesignOptionCombinationOfWindow', ({ attributeId }) =>
    attributeId === 'main-model-only'
      ? { mainModelOnly: true }
      : { designOptionCombinationId: guid(attributeId) },
  ),
  scale: windowSetting('SetCurrentWindowDrawingScale', ({ scale }) => ({ scale })),
};

export interface ArchicadCalls {
  /** Reads data from the Archicad that has the project open. */
  archicadReadCall(request: ArchicadReadRequest): Promise<ArchicadCallAnswer>;
  /** Changes what Archicad's own window shows. Unknown routes do nothing. */
  archicadUiCall(path: string, request: ArchicadUiRequest): Promise<ArchicadCallAnswer>;
}

export function createArchicadCalls({ projects }: Pick<ArchicadInstances, 'projects'>): ArchicadCalls {
  const answer = async (
    path: string,
    priority: LockPriority,
    task: (port: number) => Promise<unknown>,
  ): Promise<ArchicadCallAnswer> => {
    try {
      const held = await projects.whileOpen(path, ({ port }) => task(port), priority);
      if (held.status === 'open') return { ok: true, result: held.result };
      return refuse(NOT_OPEN_CODES[held.status], notOpenMessage(held));
    } catch (error) {
      return refuse(
        error instanceof ArchicadBridgeError ? error.code : 'failed',
        error instanceof Error ? error.message : String(error),
      );
    }
  };

  return {
    async archicadReadCall({ path, command, parameters, official, timeoutMs }) {
      // Edits must go through the editor, which can undo them.
      if (!/^(?:Get|Filter)|^IsAddOnCommandAvailable$/.test(command)) {
        return refuse('refused', `${command} is not a read; edits go through the editor.`);
      }
      const limit = Math.min(Math.max(numberOr(timeoutMs, COMMAND_MS), MIN_TIMEOUT_MS), MAX_TIMEOUT_MS);
      const call = official === true ? officialCall : tapirCall;
      return answer(path, HASTY_READS.has(command) ? 'high' : 'normal', (port) =>
        call(port, command, parameters, limit),
      );
    },
    archicadUiCall: (path, { route, body = {} }) =>
      answer(path, 'high', async (port) => {
        const run: Run = (command, parameters) => tapirCall(port, command, parameters);
        return Object.hasOwn(ROUTES, route) ? ROUTES[route](run, body) : undefined;
      }),
  };
}

const refuse = (code: string, message: string): ArchicadCallAnswer => ({ ok: false, code, message });

import { type Archicad, REFUSED, Refusal } from '../Archicad';
import { FLOOR_PLAN, type Project } from '../Project';
import { type Fields, guidOf, numberOf, recordOf, recordsOf, reference, textOf } from '../values';
import { type Command, type Commands, carryOut, done, elementOf } from './command';

const settings = {
  scale: 100,
  structureDisplay: 'EntireStructure',
  suspendGroups: false,
} as const;

const kept = (project: Project, name: string): unknown =>
  project.kept.get(name) ?? (name in settings ? settings[name as keyof typeof settings] : null);

/** Returns a command that stores one parameter. The reading command returns it under the same name. */
const setter =
  (name: string): Command =>
  ({ project }, parameters) => {
    if (parameters[name] === undefined) throw new Refusal(REFUSED, `"${name}" is missing`);
    project.kept.set(name, parameters[name]);
    return done;
  };

export function changeWindow(archicad: Archicad, { windowType, databaseId, storyIndex }: Fields): void {
  const { project } = archicad;
  const requestedGuid = guidOf(databaseId);
  const type = textOf(windowType);
  const database = requestedGuid
    ? [FLOOR_PLAN, ...project.databases].find(({ guid }) => guid === requestedGuid)
    : type === 'FloorPlan' || type === '3DModel'
      ? { ...FLOOR_PLAN, type }
      : project.databases.find((listed) => listed.type === type);
  if (!database) throw new Refusal(REFUSED, 'There is no such window');
  if (storyIndex !== undefined) {
    if (!project.stories.some(({ index }) => index === storyIndex)) {
      throw new Refusal(REFUSED, `There is no story ${String(storyIndex)}`);
    }
    const isOther = project.activeStory !== storyIndex;
    project.activeStory = numberOf(storyIndex);
    if (isOther) archicad.tellOfEvent('ChangeFloor');
  }
  const isOther = project.window.database !== database.guid || project.window.type !== database.type;
  project.window = { type: database.type, database: database.guid };
  if (isOther) archicad.tellOfEvent('ChangeWindow');
}

export function select(archicad: Archicad, guids: Iterable<string>): void {
  archicad.project.selection = new Set(guids);
  archicad.tellOfSelection();
}

/** Only checks that the elements exist, because this simulator has no window. */
const showing: Command = (archicad, { elements }) =>
  carryOut(elements, (entry) => void elementOf(archicad, entry));

/** Commands for the active window, the selection and the display settings. */
export const windowCommands: Commands = {
  GetCurrentWindowType: ({ project }) => ({ currentWindowType: project.window.type }),
  ChangeWindow: (archicad, parameters) => {
    changeWindow(archicad, parameters);
    return done;
  },
  GetSelectedElements: ({ project }) => ({ elements: [...project.selection].map(reference) }),
  ChangeSelectionOfElements: (archicad, { addElementsToSelection, removeElementsFromSelection }) => {
    const selected = new Set(archicad.project.selection);
    const added = carryOut(addElementsToSelection, (entry) => selected.add(elementOf(archicad, entry).guid));
    const removed = carryOut(removeElementsFromSelection, (entry) =>
      selected.delete(elementOf(archicad, entry).guid),
    );
    select(archicad, selected);
    return {
      executionResultsOfAddToSelection: added.executionResults,
      executionResultsOfRemoveFromSelection: removed.executionResults,
    };
  },
  DeselectAll: (archicad) => {
    select(archicad, []);
    return done;
  },
  ZoomToElements: showing,
  ShowElementsIn3D: (archicad, parameters) => {
    changeWindow(archicad, { windowType: '3DModel' });
    return showing(archicad, parameters);
  },
  FitInWindow: (archicad, { elements }) =>
    recordsOf(elements).length > 0 ? showing(archicad, { elements }) : done,

  GetCurrentWindowDrawingScale: ({ project }) => ({ scale: kept(project, 'scale') }),
  SetCurrentWindowDrawingScale: setter('scale'),
  GetStructureDisplay: ({ project }) => ({ structureDisplay: kept(project, 'structureDisplay') }),
  SetStructureDisplay: setter('structureDisplay'),
  GetSuspendGroupsMode: ({ project }) => ({ suspendGroups: kept(project, 'suspendGroups') }),
  SetSuspendGroupsMode: setter('suspendGroups'),

  GetCurrentLayerCombination: ({ project }) => ({
    layerCombinationId: currentOf(project, 'LayerCombination'),
  }),
  ActivateLayerCombination: choice('LayerCombination'),
  GetCurrentPenTable: ({ project }) => ({ attributeId: currentOf(project, 'PenTable') }),
  SetCurrentPenTable: choice('PenTable'),
};

const currentOf = (project: Project, type: string): Fields => ({
  guid: project.kept.get(`current ${type}`) ?? project.attributes.get(type)?.[0]?.guid,
});

/** Returns a command that activates an attribute by its GUID or name. */
function choice(type: string): Command {
  return ({ project }, parameters) => {
    const guid = guidOf(recordOf(parameters).attributeId);
    const chosen = project.attributes
      .get(type)
      ?.find((attribute) => attribute.guid === guid || attribute.name === parameters.name);
    if (!chosen) throw new Refusal(REFUSED, `There is no such ${type}`);
    project.kept.set(`current ${type}`, chosen.guid);
    return done;
  };
}

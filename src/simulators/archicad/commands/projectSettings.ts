import { REFUSED, Refusal } from '../Archicad';
import { FLOOR_PLAN, type Project, perProject, type Story, storyOf } from '../Project';
import { type Fields, guidFor, guidOf, newGuid, numberOf, recordOf, recordsOf, textOf } from '../values';
import { type Command, type Commands, done } from './command';

const notes = perProject(
  ({ name }): Fields => ({
    projectName: name,
    client: 'Family Berg',
    company: '',
    street: 'Am Hang 7',
    city: 'Lindau',
    postalCode: '88131',
    country: 'Germany',
    architect: 'Office',
    draftsmen: '',
    projectStatus: 'Design',
    dateOfIssue: '',
    keywords: 'House, Garden',
    notes: '',
  }),
);

const preferences = perProject(
  (): Fields => ({
    workingUnits: {
      length: { unit: 'Meter', decimals: 2 },
      area: { unit: 'SquareMeter', decimals: 2 },
      volume: { unit: 'CubicMeter', decimals: 2 },
      angle: { unit: 'DecimalDegree', decimals: 2 },
    },
    dimensions: { length: { unit: 'Meter', decimals: 2 } },
    calculationUnits: { length: { unit: 'Meter', decimals: 2 } },
    zones: { countWallArea: false },
  }),
);

/** Replaces the given fields and keeps all others, also in nested records. Throws for unknown fields. */
function merged(old: Fields, changes: Fields): Fields {
  const changed = Object.entries(changes).map(([name, value]) => {
    if (!(name in old)) throw new Refusal(REFUSED, `There is no “${name}”`);
    const isNested = typeof value === 'object' && value !== null && !Array.isArray(value);
    return [name, isNested ? merged(recordOf(old[name]), recordOf(value)) : value];
  });
  return { ...old, ...Object.fromEntries(changed) };
}

/**
 * Replaces the stories of a project. A story that is missing in the list is deleted together with its
 * elements.
 */
export function setStories(project: Project, list: unknown): void {
  const given = recordsOf(list).toSorted((a, b) => numberOf(a.level) - numberOf(b.level));
  if (given.length === 0) throw new Refusal(REFUSED, 'A project needs a story');
  const stories = given.map((story, order): Story => {
    const index = numberOf(story.index, order);
    const old = project.stories.find((listed) => listed.index === index);
    const level = numberOf(story.level, old?.level);
    const above = given[order + 1];
    const height = above ? numberOf(above.level) - level : numberOf(story.height, old?.height ?? 3);
    const name = textOf(story.name);
    const dispOnSections = (story.dispOnSections ?? old?.dispOnSections) !== false;
    const added = { ...storyOf({ index, name, level, height }), ifcId: newGuid() };
    return { ...(old ?? added), name, level, height, dispOnSections };
  });
  const kept = new Set(stories.map(({ index }) => index));
  for (const { guid, floorIndex } of project.elementsIn(FLOOR_PLAN.guid)) {
    if (!kept.has(floorIndex)) project.remove(guid);
  }
  project.stories = stories;
  if (!kept.has(project.activeStory)) project.activeStory = stories[0]?.index ?? 0;
}

/**
 * Inserts a story below another one, as a user of Archicad can. The stories above it move up, and get new
 * numbers if the other one isn't the lowest.
 */
export function insertStory(project: Project, below: number, name: string): void {
  const at = project.stories.find(({ index }) => index === below);
  if (!at) throw new Refusal(REFUSED, 'There is no such story');
  const inserted = { ...storyOf({ index: below, name, level: at.level, height: 3 }), ifcId: newGuid() };
  renumberStories(
    project,
    project.stories.flatMap((story) =>
      story.index < below
        ? [story]
        : [...(story === at ? [inserted] : []), { ...story, level: story.level + inserted.height }],
    ),
  );
}

/** Deletes a story with its elements, as a user of Archicad can. The stories above it get new numbers. */
export function deleteStory(project: Project, index: number): void {
  for (const { guid, floorIndex } of project.elementsIn(FLOOR_PLAN.guid)) {
    if (floorIndex === index) project.remove(guid);
  }
  renumberStories(
    project,
    project.stories.filter((story) => story.index !== index),
  );
}

/** Sets the stories, numbered from the lowest one, and moves their elements with them. */
function renumberStories(project: Project, stories: readonly Story[]): void {
  const lowest = Math.min(...project.stories.map(({ index }) => index));
  const before = new Map(project.stories.map(({ index, ifcId }) => [index, ifcId]));
  project.stories = stories.map((story, order) => ({ ...story, index: lowest + order }));
  const now = new Map(project.stories.map(({ index, ifcId }) => [ifcId, index]));
  for (const element of project.elementsIn(FLOOR_PLAN.guid)) {
    const floorIndex = now.get(before.get(element.floorIndex) ?? '') ?? element.floorIndex;
    if (floorIndex !== element.floorIndex) project.put({ ...element, floorIndex });
  }
  if (!project.stories.some(({ index }) => index === project.activeStory)) project.activeStory = lowest;
}

/** Returns a command that lists the named settings of one kind, of which the window uses one. */
function choices(
  names: readonly string[],
  list: string,
  id: string,
): { readonly all: Command; readonly guidOfName: (name: string) => string } {
  const guidOfName = (name: string) => guidFor(`${list} ${name}`);
  return {
    guidOfName,
    all: () => ({ [list]: names.map((name) => ({ name, [id]: { guid: guidOfName(name) } })) }),
  };
}

const viewOptions = ['Planning', 'Design', 'Details'];
const overrides = ['No Overrides', 'Fire Protection', 'Renovation'];
const filters = ['New Construction', 'Existing', 'Demolition'];
const modelViewOptions = choices(viewOptions, 'modelViewOptions', 'modelViewOptionId');
const graphicOverrides = choices(overrides, 'graphicOverrideCombinations', 'graphicOverrideCombinationId');
const renovationFilters = choices(filters, 'renovationFilters', 'renovationFilterId');

const current = (project: Project, subject: string, names: readonly string[]): string =>
  textOf(project.kept.get(subject), names[0] ?? '');

const chooser =
  (subject: string, names: readonly string[], read: (parameters: Fields) => string | undefined): Command =>
  ({ project }, parameters) => {
    const name = read(parameters);
    if (name === undefined || !names.includes(name))
      throw new Refusal(REFUSED, `There is no such ${subject}`);
    project.kept.set(subject, name);
    return done;
  };

/** Commands for settings of the whole project. */
export const projectSettings: Commands = {
  SetStories: (archicad, { stories }) => {
    setStories(archicad.project, stories);
    archicad.tellOfEvent('ChangeProjectDB', 'StoriesEdited');
    return done;
  },
  GetProjectNotes: ({ project }) => notes.of(project),
  SetProjectNotes: ({ project }, changes) => {
    notes.set(project, merged(notes.of(project), changes));
    return done;
  },
  GetProjectPreferences: ({ project }, { preferenceTypes }) => {
    const requested = Array.isArray(preferenceTypes)
      ? preferenceTypes.map((type) => textOf(type).toLowerCase())
      : null;
    const all = Object.entries(preferences.of(project));
    return Object.fromEntries(all.filter(([name]) => !requested || requested.includes(name.toLowerCase())));
  },
  SetProjectPreferences: ({ project }, changes) => {
    preferences.set(project, merged(preferences.of(project), changes));
    return done;
  },
  GetProjectInfoFields: ({ project }) => ({
    fields: Object.entries(notes.of(project)).map(([id, value]) => ({
      projectInfoId: id,
      projectInfoName: id,
      projectInfoValue: value,
    })),
  }),
  GetHotlinks: () => ({ hotlinks: [] }),

  GetModelViewOptions: modelViewOptions.all,
  GetCurrentModelViewOption: ({ project }) => ({
    name: current(project, 'model view option', viewOptions),
    matchesCombination: true,
  }),
  SetCurrentModelViewOption: chooser('model view option', viewOptions, ({ name }) => textOf(name)),
  GetGraphicOverrideCombinations: graphicOverrides.all,
  GetActiveGraphicalOverrideCombination: ({ project }) => ({
    name: current(project, 'graphic override', overrides),
  }),
  SetActiveGraphicalOverrideCombination: chooser('graphic override', overrides, ({ name }) => textOf(name)),
  GetRenovationFilters: renovationFilters.all,
  GetActiveRenovationFilter: ({ project }) => ({
    renovationFilterId: {
      guid: renovationFilters.guidOfName(current(project, 'renovation filter', filters)),
    },
  }),
  SetActiveRenovationFilter: chooser('renovation filter', filters, ({ renovationFilterId }) =>
    filters.find((name) => renovationFilters.guidOfName(name) === guidOf(renovationFilterId)),
  ),

  TeamworkSend: teamwork('SendChanges'),
  TeamworkReceive: teamwork('ReceiveChanges'),
};

function teamwork(event: string): Command {
  return (archicad) => {
    if (!archicad.project.isTeamwork) throw new Refusal(REFUSED, 'This is no Teamwork project');
    archicad.tellOfEvent(event);
    return done;
  };
}

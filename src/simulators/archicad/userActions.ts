import type { Action } from '../frame/program';
import { type Archicad, REFUSED, Refusal } from './Archicad';
import { create } from './commands/creation';
import { itemOf, removeItem } from './commands/navigator';
import { closeProject, openProject, save } from './commands/project';
import { deleteStory, insertStory, projectSettings, setStories } from './commands/projectSettings';
import { apply } from './commands/transforms';
import { changeWindow, select } from './commands/window';
import type { Changes, Element, Project } from './Project';
import { moved } from './transform';
import { type Fields, itemsOf, newGuid, numberOf, recordOf, textOf } from './values';

/** Returns elements by their GUIDs or by the ids that users see. */
function named({ project }: Archicad, ids: unknown): readonly Element[] {
  const wanted = (Array.isArray(ids) ? ids : [ids]).map((id) => textOf(id));
  return wanted.map((id) => {
    const element =
      project.elements.get(id.toUpperCase()) ??
      [...project.elements.values()].find((other) => other.id === id);
    if (!element) throw new Refusal(REFUSED, `there is no element "${id}"`);
    return element;
  });
}

const notified = (archicad: Archicad, changes: Changes | null): Changes | null => {
  if (changes) archicad.tellOfChanges(changes);
  return changes;
};

/** Returns the actions that a user can perform in Archicad. */
export function userActions(archicad: Archicad): Readonly<Record<string, Action>> {
  const change = (work: () => void) => notified(archicad, archicad.project.change(work));
  const changeStories = (work: (project: Project) => void) => {
    const changes = change(() => work(archicad.project));
    archicad.tellOfEvent('ChangeProjectDB', 'StoriesEdited');
    return changes;
  };
  return {
    ...archicad.events.actions,
    elements: () =>
      [...archicad.project.elements.values()].map(({ guid, type, id, floorIndex }) => ({
        guid,
        type,
        id,
        floorIndex,
      })),
    move: ({ ids, by }) => {
      const [x, y, z] = itemsOf(by);
      const transform = moved({ x: numberOf(x), y: numberOf(y) }, numberOf(z));
      return change(() => {
        for (const element of named(archicad, ids)) apply(archicad, element, transform);
      });
    },
    change: ({ ids, details, ...header }) =>
      change(() => {
        const { id, floorIndex, layerIndex } = header;
        for (const element of named(archicad, ids)) {
          archicad.project.put({
            ...element,
            ...(typeof id === 'string' && { id }),
            ...(typeof floorIndex === 'number' && { floorIndex }),
            ...(typeof layerIndex === 'number' && { layerIndex }),
            details: { ...element.details, ...recordOf(details) },
          });
        }
      }),
    /**
     * Creates an element from the parameters of its creation command, or copies an element without its doors
     * and windows.
     */
    draw: ({ type, like, by, ...item }) => {
      if (typeof type === 'string') return change(() => void create(archicad, type, item));
      const [x, y] = itemsOf(by);
      const transform = moved({ x: numberOf(x, 1), y: numberOf(y, 1) });
      return change(() => {
        for (const element of named(archicad, like)) {
          apply(archicad, archicad.project.put({ ...element, guid: newGuid() }), transform);
        }
      });
    },
    delete: ({ ids }) =>
      change(() => {
        for (const { guid } of named(archicad, ids)) archicad.project.remove(guid);
      }),
    select: ({ ids = [] }) =>
      select(
        archicad,
        named(archicad, ids).map(({ guid }) => guid),
      ),
    undo: () => notified(archicad, archicad.project.undo()),
    save: () => save(archicad),
    stories: ({ stories }) => changeStories((project) => setStories(project, stories)),
    insertStory: ({ below, name }) =>
      changeStories((project) => insertStory(project, numberOf(below), textOf(name, 'New Story'))),
    deleteStory: ({ index }) => changeStories((project) => deleteStory(project, numberOf(index))),
    /** Renames or deletes an attribute such as a layer, or changes its fields. Archicad doesn't report that. */
    attribute: ({ type, name, rename, remove, ...fields }) => {
      const { project } = archicad;
      const all = project.attributes.get(textOf(type)) ?? [];
      const old = all.find((attribute) => attribute.name === name);
      if (!old) throw new Refusal(REFUSED, `there is no ${textOf(type)} "${textOf(name)}"`);
      const changed = { ...old, name: textOf(rename, old.name), fields: { ...old.fields, ...fields } };
      const left = all.flatMap((each) => (each !== old ? [each] : remove === true ? [] : [changed]));
      project.attributes = new Map([...project.attributes, [textOf(type), left]]);
    },
    scale: ({ scale }) => void archicad.project.kept.set('scale', numberOf(scale, 100)),
    notes: (notes) => void projectSettings.SetProjectNotes?.(archicad, notes),
    createView: ({ type, id, name }) => {
      const { project } = archicad;
      const view = {
        guid: newGuid(),
        type: textOf(type, 'Section'),
        name: textOf(name),
        referenceId: textOf(id),
      };
      project.databases = [...project.databases, view];
    },
    deleteView: ({ id }) => {
      const view = archicad.project.databases.find(({ referenceId }) => referenceId === id);
      if (!view) throw new Refusal(REFUSED, `there is no view "${textOf(id)}"`);
      return change(() => removeItem(archicad, itemOf(view)));
    },
    window: ({ type, story }) =>
      changeWindow(archicad, { windowType: type ?? 'FloorPlan', storyIndex: story }),
    dialog: ({ title }) => {
      archicad.dialog = title === null ? null : textOf(title, 'Save As');
    },
    busy: ({ seconds }) => {
      archicad.busyUntil = Date.now() + numberOf(seconds, 10) * 1000;
    },
    refuse: ({ ids, message }) => {
      for (const { guid } of named(archicad, ids)) {
        if (message === null) archicad.refused.delete(guid);
        else archicad.refused.set(guid, textOf(message, 'The element can’t be changed'));
      }
    },
    /** Reserves elements for a colleague, or releases them if no name is given. */
    reserve: ({ ids, by }) =>
      change(() => {
        archicad.project.isTeamwork = true;
        for (const { reservedBy: _before, ...element } of named(archicad, ids)) {
          archicad.project.put({ ...element, ...(typeof by === 'string' && { reservedBy: by }) });
        }
      }),
    /** Discards unsaved changes and all registered clients. */
    restart: () => {
      const { path } = archicad.project;
      archicad.forgetClients();
      openProject(archicad, path);
    },
    close: () => closeProject(archicad),
    open: ({ path }) => openProject(archicad, textOf(path) || null),
    rename: ({ path }) => save(archicad, textOf(path)),
    addOn: ({ version }: Fields) => {
      archicad.addOnVersion = textOf(version, archicad.addOnVersion);
    },
    quit: () => {
      archicad.tellOfEvent('Quit');
      archicad.quit();
    },
  };
}

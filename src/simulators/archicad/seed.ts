import { house } from '../house/house';
import type { House, HousePart } from '../house/records';
import { views, wallDetail } from '../house/views';
import { layerIndex } from './attributes';
import { FLOOR_PLAN, Project, storyOf } from './Project';
import { detailsOf, partGuid } from './partDetails';
import { drawIndexOf } from './toolDefaults';

export { partGuid };

function place(project: Project, part: HousePart, database: string): void {
  const { type, layer, details } = detailsOf(part);
  project.put({
    guid: partGuid(part.kind, part.id),
    type,
    id: part.id,
    floorIndex: part.story,
    layerIndex: layerIndex(layer),
    drawIndex: drawIndexOf(type),
    database,
    details,
  });
}

const viewTypes = {
  section: 'Section',
  elevation: 'Elevation',
  worksheet: 'Worksheet',
  layout: 'Layout',
} as const;

/** Returns a project that contains the house or another building. */
export function seedProject(path: string | null, name?: string, building: House = house): Project {
  const project = new Project(path, name ?? building.name, building.stories.map(storyOf));
  for (const part of building.parts) place(project, part, FLOOR_PLAN.guid);
  project.databases = views.map(({ kind, id, name: title }) => ({
    guid: partGuid(kind, `view ${id}`),
    type: viewTypes[kind],
    name: title,
    referenceId: id,
  }));
  const worksheet = project.databases.find(({ type }) => type === 'Worksheet');
  for (const part of worksheet ? wallDetail : []) place(project, part, worksheet?.guid ?? '');
  return project;
}

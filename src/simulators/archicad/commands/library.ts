import { partNames, strokesOf } from '../../house/symbols';
import { REFUSED, Refusal } from '../Archicad';
import { FLOOR_PLAN } from '../Project';
import { numberOf, recordOf, reference, textOf } from '../values';
import type { Commands } from './command';
import { favoriteDetails } from './favorites';

const parts: Readonly<Record<string, readonly string[]>> = {
  Door: ['Door', 'Entrance Door'],
  Window: ['Window', 'Panorama Window', 'Sliding Door'],
  Lamp: partNames.filter((name) => name.endsWith('Lamp')),
  Object: partNames.filter((name) => !name.endsWith('Lamp')),
};

/** Returns the plan symbol of a library part as a data URL. */
function picture(part: string, x = 1, y = 1): string {
  const size = Math.max(x, y) * 1.1;
  const shapes = strokesOf(part, x, y).map((stroke) =>
    stroke.kind === 'circle'
      ? `<circle cx="${stroke.center.x}" cy="${-stroke.center.y}" r="${stroke.radius}"/>`
      : `<path d="M${stroke.points.map((at) => `${at.x.toFixed(3)} ${(-at.y).toFixed(3)}`).join('L')}${stroke.isClosed ? 'Z' : ''}"/>`,
  );
  const box = `${-size / 2} ${-size / 2} ${size} ${size}`;
  const style = `fill="#fff" stroke="#333" stroke-width="${size / 120}"`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box}" ${style}>${shapes.join('')}</svg>`;
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}

/** Commands that list library parts and return their preview images. */
export const libraryCommands: Commands = {
  GetAvailableLibraryParts: (_archicad, { subtypeOf, filterByTypeId }) => ({
    libraryParts: (parts[textOf(subtypeOf ?? filterByTypeId)] ?? Object.values(parts).flat()).map((name) => ({
      documentName: name,
      fileName: `${name}.gsm`,
    })),
  }),
  GetLibraryPartPictures: (_archicad, { name }) => {
    const part = textOf(name).replace(/\.gsm$/, '');
    if (!Object.values(parts).flat().includes(part))
      throw new Refusal(REFUSED, `There is no library part “${part}”`);
    return { previewPicture: picture(part) };
  },
  GetFavoritePreviewImage: ({ project }, { favorite }) => {
    const { libPart, dimensions } = favoriteDetails(project, textOf(favorite)).details;
    const { x, y } = recordOf(dimensions);
    return { previewImage: picture(textOf(recordOf(libPart).name), numberOf(x, 1), numberOf(y, 1)) };
  },
  GetGridElements: ({ project }, { includeParameters }) => ({
    gridElements: project
      .elementsIn(FLOOR_PLAN.guid)
      .filter(({ type }) => type === 'GridElement')
      .map(({ guid, details }) => ({
        ...reference(guid),
        begCoordinate: details.begCoordinate,
        endCoordinate: details.endCoordinate,
        ...(includeParameters === true && {
          parameters: [{ name: 'AC_MarkerText_1', value: details.marker }],
        }),
      })),
  }),
};

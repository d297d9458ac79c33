import { REFUSED, Refusal } from '../Archicad';
import { applySettings } from '../details';
import { type Project, perProject } from '../Project';
import { settingsOf } from '../toolDefaults';
import { type Fields, itemsOf, textOf } from '../values';
import { type Commands, carryOut, changeable, elementOf, requiredText } from './command';

interface Favorite {
  readonly type: string;
  readonly layerIndex: number;
  readonly details: Fields;
  /** Properties, classifications and similar data. */
  readonly values: Readonly<Record<string, Fields>>;
}

/** Not marked as content, because Dolva creates hidden favorites for undo. */
const kept = perProject(() => new Map<string, Favorite>(), false);

function favoriteOf(project: Project, name: unknown): Favorite {
  const favorite = kept.of(project).get(textOf(name));
  if (!favorite) throw new Refusal(REFUSED, `There is no favorite “${textOf(name)}”`);
  return favorite;
}

/**
 * Returns the settings that a new element takes from a favorite. Throws if the favorite belongs to another
 * type.
 */
export const favoriteDetails = (project: Project, name: string, elementType?: string) => {
  const { type, layerIndex, details } = favoriteOf(project, name);
  if (elementType !== undefined && type !== elementType) {
    throw new Refusal(REFUSED, `The favorite is one of a ${type}`);
  }
  return { layerIndex, details };
};

const names = (list: unknown): readonly string[] => itemsOf(list).map((name) => textOf(name));

/** Commands for favorites, which are named settings for elements. */
export const favorites: Commands = {
  CreateFavoritesFromElements: (archicad, { favoritesFromElements }) =>
    carryOut(favoritesFromElements, (entry) => {
      const { type, layerIndex, details, kept: values = {} } = elementOf(archicad, entry);
      const name = requiredText(entry.favorite, 'favorite');
      const known = kept.of(archicad.project);
      if (known.has(name)) throw new Refusal(REFUSED, `There is a favorite “${name}” already`);
      known.set(name, { type, layerIndex, details: settingsOf(details), values });
    }),
  DeleteFavorites: ({ project }, { favorites: list }) => ({
    executionResults: names(list).map((name) =>
      kept.of(project).delete(name)
        ? { success: true }
        : { success: false, error: { code: REFUSED, message: `There is no favorite “${name}”` } },
    ),
  }),
  ApplyFavoritesToElements: (archicad, { favoritesToApply, keepFields, ...flags }) => {
    const keeps = new Set(names(keepFields));
    return carryOut(favoritesToApply, (entry) => {
      const element = changeable(archicad, entry);
      const favorite = favoriteOf(archicad.project, entry.favorite);
      if (favorite.type !== element.type)
        throw new Refusal(REFUSED, `The favorite is one of a ${favorite.type}`);
      const taken = Object.entries(favorite.details).filter(([name]) => !keeps.has(name));
      const details = applySettings(archicad.project, element, Object.fromEntries(taken));
      archicad.project.put({
        ...element,
        ...(flags.applySettings !== false && {
          details,
          layerIndex: keeps.has('layerIndex') ? element.layerIndex : favorite.layerIndex,
        }),
        kept: { ...element.kept, ...favorite.values },
      });
    });
  },
  GetFavoriteFolders: ({ project }) => ({
    rootFolder: { name: 'Favorites', favorites: [], subFolders: foldersOf(kept.of(project)) },
  }),
  GetFavoritesByType: ({ project }, { elementType }) => ({
    favorites: [...kept.of(project)].filter(([, { type }]) => type === elementType).map(([name]) => name),
  }),
};

function foldersOf(all: ReadonlyMap<string, Favorite>): readonly Fields[] {
  const types = new Set([...all.values()].map(({ type }) => type));
  return [...types].map((type) => ({
    name: `${type}s`,
    favorites: [...all]
      .filter(([, favorite]) => favorite.type === type)
      .map(([name]) => ({ name, elementType: type })),
    subFolders: [],
  }));
}

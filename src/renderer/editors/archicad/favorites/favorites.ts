import { UNDO_FAVORITE } from '../../../../shared/cad/archicad/operations';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { foldedText } from '../../../../shared/foldedText';
import { isRecord } from '../../../../shared/isRecord';
import { filledText, recordsOf, textOr } from '../../../../shared/read';
import type { ArchicadEditorState, ArchicadToolSpec } from '../editorTypes';
import { toolOf } from '../tools/table';

type Fields = Readonly<Record<string, unknown>>;

/** A group of settings that elements can keep when a favorite is applied to them. */
export interface KeepOption {
  readonly id: string;
  readonly label: string;
  readonly fields: readonly string[];
  /** Element types that have the option. Default: all types. */
  readonly types?: readonly string[];
  readonly isUsual: boolean;
}

const KEEP_OPTIONS: readonly KeepOption[] = [
  { id: 'id', label: 'Keep ID', fields: ['id'], isUsual: true },
  { id: 'layer', label: 'Keep layer', fields: ['layerIndex'], isUsual: false },
  {
    id: 'size',
    label: 'Keep size',
    types: ['Door', 'Window'],
    isUsual: true,
    fields: ['width', 'height', 'sillHeight'],
  },
  {
    id: 'top',
    label: 'Keep height and top link',
    types: ['Wall', 'Column'],
    isUsual: false,
    fields: ['height', 'topOffset', 'relativeTopStory'],
  },
  {
    id: 'refLine',
    label: 'Keep reference line',
    types: ['Wall'],
    isUsual: true,
    fields: ['referenceLineLocation'],
  },
];

export const keepOptionsFor = (type: string): readonly KeepOption[] =>
  KEEP_OPTIONS.filter(({ types }) => !types || types.includes(type));

/** Types that Archicad creates without the settings of a favorite. */
const WITHOUT_FAVORITES: readonly (string | null | undefined)[] = [
  'Roof',
  'Skylight',
  'Opening',
  'Dimension',
  'GridElement',
];

export function drawsWithFavorites({ draws }: Pick<ArchicadToolSpec, 'draws'>): boolean {
  return !!draws?.kind && !WITHOUT_FAVORITES.includes(draws.kind);
}

/** Determines which favorites are shown: those for the active tool or for the selected elements. */
export type FavoritesOf =
  | { readonly kind: 'tool'; readonly type: string; readonly tool: ArchicadToolSpec }
  | { readonly kind: 'selection'; readonly type: string }
  | { readonly kind: 'none'; readonly hint: string };

export function favoritesOf({
  plan,
  selected,
  drawTool,
}: Pick<ArchicadEditorState, 'selected' | 'drawTool'> & { readonly plan: PlanDocument | null }): FavoritesOf {
  if (selected.length === 0) {
    const tool = toolOf(drawTool);
    const type = tool?.draws?.defaultsType;
    return tool && type && drawsWithFavorites(tool)
      ? { kind: 'tool', type, tool }
      : {
          kind: 'none',
          hint: 'Select elements to apply a Favorite to them, or pick a tool to draw with one.',
        };
  }
  const ids = new Set(selected);
  const found = plan?.elements.filter(({ guid }) => ids.has(guid)) ?? [];
  const [type, ...others] = new Set(found.map((element) => element.type));
  return type !== undefined && others.length === 0
    ? { kind: 'selection', type }
    : {
        kind: 'none',
        hint: 'Select elements of one type: a Favorite applies to its own element type.',
      };
}

/** Reads the names from a response to "GetFavoritesByType", without the ones that are only used for undo. */
export function favoriteNames(answer: Fields | null): readonly string[] {
  const names: readonly unknown[] = Array.isArray(answer?.favorites) ? answer.favorites : [];
  return names
    .map((each) => textOr(each, ''))
    .filter((name) => name !== '' && !name.startsWith(UNDO_FAVORITE));
}

/** Reads the folder path of each favorite from a response to "GetFavoriteFolders". */
export function favoriteFolders(answer: Fields | null): ReadonlyMap<string, string> {
  const paths = new Map<string, string>();
  function walk(folder: Fields, path: readonly string[]): void {
    const names: readonly unknown[] = Array.isArray(folder.favorites) ? folder.favorites : [];
    for (const entry of names) paths.set(textOr(isRecord(entry) ? entry.name : entry, ''), path.join(' / '));
    for (const sub of recordsOf(folder?.subFolders)) {
      if (sub) walk(sub, [...path, filledText(sub.name) ?? '—']);
    }
  }
  if (isRecord(answer?.rootFolder)) walk(answer.rootFolder, []);
  return paths;
}

export interface FavoriteGroup {
  /** Empty for favorites outside of folders. */
  readonly folder: string;
  readonly names: readonly string[];
}

/** Returns the favorites that match the query. Those outside of folders come first. */
export function groupFavorites(
  names: readonly string[],
  folders: ReadonlyMap<string, string>,
  query: string,
): readonly FavoriteGroup[] {
  const searchText = foldedText(query.trim());
  const groups = new Map<string, string[]>();
  for (const name of names) {
    if (!foldedText(name).includes(searchText)) continue;
    const folder = folders.get(name) ?? '';
    groups.set(folder, [...(groups.get(folder) ?? []), name]);
  }
  return [...groups]
    .sort(([a], [b]) => Number(a !== '') - Number(b !== '') || a.localeCompare(b))
    .map(([folder, found]) => ({ folder, names: found }));
}

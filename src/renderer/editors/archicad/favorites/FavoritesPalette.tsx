import { useEffect, useState } from 'react';
import { filledText } from '../../../../shared/read';
import { SearchField } from '../../../kit/controls/SearchField';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { type Answer, missingResponseText, useResponse } from '../../kit/useResponse';
import { readArchicad } from '../archicadReads';
import { CloseIcon, StarIcon } from '../chrome/icons/controls';
import { FolderIcon } from '../chrome/icons/views';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { PanelProps } from '../editorTypes';
import { initialDrawSettings } from '../tools/settings/toolSettings';
import {
  type FavoritesOf,
  favoriteFolders,
  favoriteNames,
  favoritesOf,
  groupFavorites,
  keepOptionsFor,
} from './favorites';

/** Palette with Archicad's favorites, which are applied to the selected elements or the active tool. */
export function FavoritesPalette({ command }: PanelProps) {
  const { store } = useArchicad();
  const plan = useArchicadSelector((state) => state.plan);
  const selected = useArchicadSelector((state) => state.selected);
  const drawTool = useArchicadSelector((state) => state.drawTool);
  const of = favoritesOf({ plan, selected, drawTool });
  const close = () => store.getState().closePanel(command);
  return (
    <section
      aria-label="Favorites"
      className="absolute top-3 right-3 z-30 flex max-h-[min(520px,calc(100%-24px))] w-[300px] max-w-[calc(100%-24px)] flex-col overflow-hidden rounded-[11px] border border-(--ac-edge) bg-(--ac-raised) text-sm shadow-md"
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.defaultPrevented) return;
        event.stopPropagation();
        close();
      }}
    >
      <div className="flex h-8 shrink-0 items-center gap-1.5 border-(--ac-separator) border-b pr-1.5 pl-2.5">
        <StarIcon className="shrink-0 text-(--ac-icon)" />
        <span className="min-w-0 flex-1 truncate font-semibold">
          Favorites{of.kind !== 'none' && ` · ${of.type}`}
        </span>
        <button
          type="button"
          aria-label="Close"
          className="focus-inset grid size-5 place-items-center rounded-sm text-(--ac-icon) hover:bg-(--ac-hover)"
          onClick={close}
        >
          <CloseIcon />
        </button>
      </div>
      {of.kind === 'none' ? (
        <p className="p-3 text-(--ac-text-2)">{of.hint}</p>
      ) : (
        <Favorites key={`${of.kind} ${of.type}`} of={of} onClose={close} />
      )}
    </section>
  );
}

interface FavoritesProps {
  readonly of: Exclude<FavoritesOf, { kind: 'none' }>;
  onClose(): void;
}

function Favorites({ of, onClose }: FavoritesProps) {
  const { store, edits } = useArchicad();
  const { type } = of;
  const keepOptions = keepOptionsFor(type);
  const [kept, setKept] = useState(() => keepOptions.filter(({ isUsual }) => isUsual));
  const [query, setQuery] = useState('');
  const [pointed, setPointed] = useState<string | null>(null);
  const { value: found, isMissing } = useFavorites(type);
  const preview = usePreview(pointed);
  const groups = found && groupFavorites(found.names, found.folders, query);
  const note = isMissing
    ? missingResponseText('Archicad')
    : !groups
      ? "Reading Archicad's Favorites…"
      : groups.length === 0 &&
        (found.names.length > 0 ? 'No Favorite matches.' : `No ${type} Favorites in this project.`);

  function apply(favorite: string): void {
    onClose();
    if (of.kind === 'selection') {
      const keepFields = keepOptions
        .filter((option) => kept.includes(option))
        .flatMap(({ fields }) => fields);
      void edits.runEdit({ op: 'ac.favorite', favorite, keepFields });
      return;
    }
    const { drawSettings, setDrawSettings } = store.getState();
    const { method, values } = drawSettings[of.tool.tool] ?? initialDrawSettings(of.tool);
    setDrawSettings(of.tool.tool, { method, values: { ...values, favoriteName: favorite } });
  }

  return (
    <>
      <div className="shrink-0 p-2">
        <SearchField value={query} placeholder="Search Favorites" onChange={setQuery} />
      </div>
      <div className="min-h-20 flex-1 overflow-y-auto px-1 pb-1">
        {note && <p className="px-2 py-1 text-(--ac-text-3)">{note}</p>}
        {groups?.map(({ folder, names }) => (
          <div key={folder}>
            {folder && (
              <div className="flex h-6 items-center gap-1.5 px-1.5 text-(--ac-text-3)">
                <FolderIcon size={14} className="shrink-0" />
                <span {...contentLanguage} className="truncate">
                  {folder}
                </span>
              </div>
            )}
            {names.map((name) => (
              <button
                key={name}
                type="button"
                title={of.kind === 'selection' ? `Apply “${name}” to the selection` : `Draw with “${name}”`}
                className="focus-inset h-6 w-full truncate rounded-[5px] px-2 text-left hover:bg-(--ac-hover)"
                style={{ paddingLeft: folder ? 27 : undefined }}
                onPointerEnter={() => setPointed(name)}
                onFocus={() => setPointed(name)}
                onClick={() => apply(name)}
              >
                {name}
              </button>
            ))}
          </div>
        ))}
      </div>
      {of.kind === 'tool' && (
        <p className="shrink-0 border-(--ac-separator) border-t px-3 py-1.5 text-(--ac-text-2)">
          The next {of.tool.label.toLowerCase()} you draw takes this Favorite.
        </p>
      )}
      {preview && (
        <img
          src={preview}
          alt={pointed ?? ''}
          className="h-[90px] w-full shrink-0 border-(--ac-separator) border-t bg-white object-contain p-1"
        />
      )}
      {of.kind === 'selection' && (
        <div className="flex shrink-0 flex-col gap-1 border-(--ac-separator) border-t px-3 py-2">
          {keepOptions.map((option) => (
            <label key={option.id} className="flex items-center gap-2">
              <input
                type="checkbox"
                className="size-3.5 accent-(--ac-accent)"
                checked={kept.includes(option)}
                onChange={({ target }) =>
                  setKept(target.checked ? [...kept, option] : kept.filter((other) => other !== option))
                }
              />
              {option.label}
            </label>
          ))}
        </div>
      )}
    </>
  );
}

interface FoundFavorites {
  readonly names: readonly string[];
  readonly folders: ReadonlyMap<string, string>;
}

function useFavorites(elementType: string): Answer<FoundFavorites> {
  const { src } = useArchicad();
  return useResponse(`${src} ${elementType}`, async () => {
    const [favorites, folders] = await Promise.all([
      readArchicad(src, 'GetFavoritesByType', { elementType }),
      readArchicad(src, 'GetFavoriteFolders'),
    ]);
    return favorites && { names: favoriteNames(favorites), folders: favoriteFolders(folders) };
  });
}

/** Returns a preview image of the favorite below the pointer. Each image is requested once. */
function usePreview(favorite: string | null): string | undefined {
  const { src } = useArchicad();
  const [pictures, setPictures] = useState<Readonly<Record<string, string>>>({});
  const [asked] = useState(() => new Set<string>());
  useEffect(() => {
    if (favorite === null || asked.has(favorite)) return;
    asked.add(favorite);
    const size = { imageType: '2D', format: 'png', width: 160, height: 120 };
    void readArchicad(src, 'GetFavoritePreviewImage', { favorite, ...size }).then((answer) => {
      const picture = filledText(answer?.previewImage);
      if (!picture) return;
      const url = picture.startsWith('data:') ? picture : `data:image/png;base64,${picture}`;
      setPictures((before) => ({ ...before, [favorite]: url }));
    });
  }, [src, favorite, asked]);
  return favorite === null ? undefined : pictures[favorite];
}

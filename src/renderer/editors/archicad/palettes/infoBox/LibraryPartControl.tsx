import { useEffect, useState } from 'react';
import { archicadPluginSupports } from '../../../../../shared/cad/archicad/plugin';
import { foldedText } from '../../../../../shared/foldedText';
import { filledText, recordsOf } from '../../../../../shared/read';
import { cn } from '../../../../kit/cn';
import { SearchField } from '../../../../kit/controls/SearchField';
import { Dialog } from '../../../../kit/dialogs/Dialog';
import { readArchicad } from '../../archicadReads';
import { ArchicadDialog, DialogTitleBar } from '../../chrome/dialogKit';
import { MoreIcon } from '../../chrome/icons/controls';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { ShownSetting } from './settings';

const MAX_SHOWN = 400;

interface LibraryPart {
  readonly name: string;
  readonly file: string;
}

/** Library parts by project and type. They are cached, because libraries are large and rarely change. */
const known = new Map<string, readonly LibraryPart[]>();

export interface LibraryPartControlProps {
  readonly setting: ShownSetting;
  /** Type of the parts to choose from. */
  readonly type: string;
  readonly width?: number;
}

export function LibraryPartControl({ setting, type, width }: LibraryPartControlProps) {
  const [isOpen, setIsOpen] = useState(false);
  const { value, placeholder, blocked, hint, label, commit } = setting;
  const shown = typeof value === 'string' ? value : placeholder === '—' ? 'Choose…' : placeholder;
  return (
    <>
      <button
        type="button"
        aria-label={`${label}: ${shown}`}
        disabled={blocked !== null}
        title={blocked ?? hint}
        style={{ width }}
        className={cn(
          'field relative h-[22px] truncate rounded-[5px] pr-4 pl-1.5 text-left text-sm disabled:text-(--ac-text-off)',
          width === undefined && 'size-full',
          value === null && 'text-(--ac-text-3)',
        )}
        onClick={() => setIsOpen(true)}
      >
        {shown}
        <MoreIcon className="absolute top-1/2 right-1 -translate-y-1/2" />
      </button>
      <Dialog open={isOpen} onOpenChange={setIsOpen}>
        <ArchicadDialog aria-describedby={undefined} className="w-[560px]">
          <DialogTitleBar title={`Library Part · ${type}`} />
          <Parts
            type={type}
            chosen={shown}
            onPick={(name) => {
              void commit(name);
              setIsOpen(false);
            }}
          />
        </ArchicadDialog>
      </Dialog>
    </>
  );
}

interface PartsProps {
  readonly type: string;
  readonly chosen: string;
  onPick(name: string): void;
}

function Parts({ type, chosen, onPick }: PartsProps) {
  const { src } = useArchicad();
  const knowsTypes = useArchicadSelector(({ live }) =>
    archicadPluginSupports(live?.addon?.version, 'librarySubtypes'),
  );
  const key = [src, type, knowsTypes].join('|');
  const [parts, setParts] = useState(known.get(key) ?? null);
  const [hasFailed, setHasFailed] = useState(false);
  const [query, setQuery] = useState('');
  const [seen, setSeen] = useState<LibraryPart | null>(null);
  useEffect(() => {
    let isCurrent = true;
    void readParts(src, knowsTypes ? { subtypeOf: type } : { filterByTypeId: 'Object' }).then((found) => {
      if (found) known.set(key, found);
      if (!isCurrent) return;
      if (found) setParts(found);
      else setHasFailed(true);
    });
    return () => {
      isCurrent = false;
    };
  }, [src, type, knowsTypes, key]);

  const searchText = foldedText(query.trim());
  const found = parts?.filter(({ name }) => foldedText(name).includes(searchText)).slice(0, MAX_SHOWN);
  const note = !found
    ? hasFailed
      ? 'Archicad did not answer.'
      : 'Reading the libraries…'
    : found.length === 0 && 'No library part matches.';
  return (
    <div className="flex flex-col gap-2 p-3">
      <p className="text-(--ac-text-2)">
        {knowsTypes || type === 'Object'
          ? 'From the libraries loaded in this project.'
          : `This Archicad plugin cannot list ${type.toLowerCase()}s on their own: every object is listed. Update it in Settings → Plugins for the right list.`}
      </p>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          if (found?.[0]) onPick(found[0].name);
        }}
      >
        <SearchField value={query} placeholder="Search library parts" onChange={setQuery} />
      </form>
      <div className="flex h-[320px] gap-3">
        <ul className="min-w-0 flex-1 overflow-y-auto rounded-md border border-(--ac-separator) p-1">
          {note && <li className="px-1.5 py-1 text-(--ac-text-3)">{note}</li>}
          {found?.map((part) => (
            <li key={part.file}>
              <button
                type="button"
                aria-pressed={part.name === chosen}
                className={cn(
                  'focus-inset h-6 w-full truncate rounded-[5px] px-1.5 text-left hover:bg-(--ac-hover)',
                  part.name === chosen && 'bg-(--ac-selected) hover:bg-(--ac-selected)',
                )}
                onPointerEnter={() => setSeen(part)}
                onFocus={() => setSeen(part)}
                onClick={() => onPick(part.name)}
              >
                {part.name}
              </button>
            </li>
          ))}
        </ul>
        <Preview key={seen?.file} part={seen} />
      </div>
    </div>
  );
}

async function readParts(
  src: string,
  which: Readonly<Record<string, unknown>>,
): Promise<readonly LibraryPart[] | null> {
  const answer = await readArchicad(src, 'GetAvailableLibraryParts', which);
  if (!answer) return null;
  const parts = recordsOf(answer?.libraryParts).flatMap((entry): LibraryPart[] => {
    const name = filledText(entry?.documentName);
    // Names with this ending are macros, which can't be placed.
    return name === undefined || /_m$/i.test(name)
      ? []
      : [{ name, file: filledText(entry?.fileName) ?? name }];
  });
  const order = new Intl.Collator(undefined, { numeric: true });
  return parts.sort((a, b) => order.compare(a.name, b.name));
}

function Preview({ part }: { readonly part: LibraryPart | null }) {
  const { src } = useArchicad();
  const [picture, setPicture] = useState<string | null>(null);
  useEffect(() => {
    if (!part) return undefined;
    let isCurrent = true;
    void readArchicad(src, 'GetLibraryPartPictures', { name: part.file }).then((answer) => {
      const found = filledText(answer?.previewPicture);
      if (found && isCurrent)
        setPicture(found.startsWith('data:') ? found : `data:image/png;base64,${found}`);
    });
    return () => {
      isCurrent = false;
    };
  }, [src, part]);
  return (
    <div className="grid w-[180px] shrink-0 place-items-center rounded-md border border-(--ac-separator) p-2 text-center text-(--ac-text-3)">
      {picture ? (
        <img src={picture} alt={part?.name} className="max-h-full max-w-full" />
      ) : part ? (
        'No preview'
      ) : (
        'Point at a part for its preview'
      )}
    </div>
  );
}

import { useRef, useState } from 'react';
import { cn } from '../../../../kit/cn';
import { ChevronDownIcon } from '../../chrome/icons/controls';
import type { EditorIcon } from '../../chrome/icons/drawIcon';
import {
  LayoutBookIcon,
  NavigatorIcon,
  ProjectIcon,
  ProjectMapIcon,
  PublisherSetsIcon,
  ViewMapIcon,
} from '../../chrome/icons/views';
import { PopupMenu } from '../../chrome/PopupMenu';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { NavigatorMapId } from '../../editorTypes';
import { ArchicadUiPrefs } from '../../uiPrefs';

export const NAVIGATOR_MAPS: readonly {
  readonly id: NavigatorMapId;
  readonly label: string;
  readonly Icon: EditorIcon;
}[] = [
  { id: 'ProjectMap', label: 'Project Map', Icon: ProjectMapIcon },
  { id: 'PublicViewMap', label: 'View Map', Icon: ViewMapIcon },
  { id: 'LayoutBook', label: 'Layout Book', Icon: LayoutBookIcon },
  { id: 'PublisherSets', label: 'Publisher Sets', Icon: PublisherSetsIcon },
];

/** Buttons for the maps, and the menu of the palette. */
export function NavigatorHeader({ map }: { readonly map: NavigatorMapId }) {
  const editor = useArchicad();
  const projectName = useArchicadSelector(({ plan }) => plan?.projectName ?? 'Project');
  const options = useRef<HTMLButtonElement>(null);
  const [menuAt, setMenuAt] = useState<{ readonly x: number; readonly y: number } | null>(null);
  const toggleMenu = () => {
    const { right = 0, bottom = 0 } = options.current?.getBoundingClientRect() ?? {};
    setMenuAt((open) => (open ? null : { x: right, y: bottom + 4 }));
  };
  const active = `${projectName} (active)`;
  return (
    <div className="relative flex h-[42px] shrink-0 items-end border-(--ac-separator) border-b bg-(--ac-title) px-2 pb-1.5">
      <span className="absolute top-1 left-1/2 h-0.5 w-9 -translate-x-1/2 rounded-full bg-(--ac-grab)" />
      <div role="tablist" aria-label="Navigator maps" className="flex items-center gap-0.5">
        {NAVIGATOR_MAPS.map(({ id, label, Icon }) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={id === map}
            aria-label={label}
            title={label}
            className={cn(
              'flex h-7 w-[30px] items-center justify-center rounded-[6px] text-(--ac-icon) hover:bg-(--ac-hover)',
              id === map && 'bg-(--ac-pressed) text-(--ac-text) hover:bg-(--ac-pressed)',
              // A line separates the Project Map from the maps that are derived from it.
              id === 'ProjectMap' &&
                'relative mr-2.5 after:absolute after:top-1 after:-right-1.5 after:bottom-1 after:w-px after:bg-(--ac-edge)',
            )}
            onClick={() => editor.store.getState().showNavigatorMap(id)}
          >
            <Icon />
          </button>
        ))}
      </div>
      <button
        ref={options}
        type="button"
        data-menu-toggle
        aria-label="Navigator Options"
        aria-haspopup="menu"
        aria-expanded={menuAt !== null}
        title="Navigator Options"
        className="ml-auto flex h-7 items-center gap-1 rounded-[6px] px-1 text-(--ac-icon) hover:bg-(--ac-hover) aria-expanded:bg-(--ac-pressed)"
        onClick={toggleMenu}
      >
        <NavigatorIcon size={20} />
        <ChevronDownIcon />
      </button>
      {menuAt && (
        <PopupMenu
          fixed
          alignRight
          {...menuAt}
          aria-label="Navigator menu"
          items={[
            {
              id: 'project',
              label: active,
              icon: <ProjectIcon />,
              checked: true,
              disabled: true,
              title: `${active}: the open project`,
            },
            'separator',
            { id: 'hide', label: 'Hide Navigator' },
          ]}
          onChoose={() => ArchicadUiPrefs.getState().togglePalette('navigator')}
          onClose={() => setMenuAt(null)}
        />
      )}
    </div>
  );
}

import { DropdownMenu } from 'radix-ui';
import { cn } from '../../../../kit/cn';
import { CheckIcon, ChevronDownIcon } from '../../chrome/icons/controls';
import type { EditorIcon } from '../../chrome/icons/drawIcon';
import {
  LayoutBookIcon,
  NavigatorIcon,
  ProjectIcon,
  ProjectMapIcon,
  PublisherSetsIcon,
  ViewMapIcon,
} from '../../chrome/icons/views';
import { menuLook } from '../../chrome/menuLook';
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
      <DropdownMenu.Root modal={false}>
        <DropdownMenu.Trigger
          aria-label="Navigator Options"
          title="Navigator Options"
          className="ml-auto flex h-7 items-center gap-1 rounded-[6px] px-1 text-(--ac-icon) hover:bg-(--ac-hover) data-[state=open]:bg-(--ac-pressed)"
        >
          <NavigatorIcon size={20} />
          <ChevronDownIcon />
        </DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content
            align="end"
            sideOffset={4}
            collisionPadding={8}
            className={menuLook.surface}
            onCloseAutoFocus={(event) => event.preventDefault()}
          >
            <DropdownMenu.Item
              disabled
              role="menuitemcheckbox"
              aria-checked
              title={`${active}: the open project`}
              className={cn(menuLook.item, menuLook.checks)}
            >
              <CheckIcon className={menuLook.check} />
              <ProjectIcon className="shrink-0" />
              <span className="truncate">{active}</span>
            </DropdownMenu.Item>
            <DropdownMenu.Separator className={menuLook.separator} />
            <DropdownMenu.Item
              className={cn(menuLook.item, menuLook.checks)}
              onSelect={() => ArchicadUiPrefs.getState().togglePalette('navigator')}
            >
              Hide Navigator
            </DropdownMenu.Item>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu.Root>
    </div>
  );
}

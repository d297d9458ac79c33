import { Menubar } from 'radix-ui';
import type { ReactNode } from 'react';
import { cn } from '../../../kit/cn';
import { FittingRow } from '../../kit/FittingRow';
import { editMenu } from '../commands/elements';
import { designMenu, fileMenu, helpMenu, optionsMenu, teamworkMenu } from '../commands/project';
import { documentMenu, viewMenu, windowMenu } from '../commands/views';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { EditorView } from '../editorTypes';
import { PALETTES } from '../palettes/table';
import { activeView, viewTabTitle } from '../store/readers';
import { CheckIcon, OverflowIcon } from './icons/controls';
import { MenuEntryList, Submenu } from './MenuEntryList';
import { type MenuEntry, menuOf } from './menuEntries';
import { menuLook } from './menuLook';
import { ProjectButtons } from './ProjectButtons';

/** In the same order as in Archicad. */
const MENUS = [
  fileMenu,
  editMenu,
  viewMenu,
  designMenu,
  documentMenu,
  optionsMenu,
  teamworkMenu,
  windowMenu(PALETTES),
  helpMenu,
].map(({ label, entries }) => ({ label, entries: menuOf(...entries) }));

export function MenuBar() {
  return (
    <div className="flex h-[30px] shrink-0 items-center border-(--ac-separator) border-b bg-(--ac-title) pr-1.5 pl-1">
      <Menubar.Root aria-label="Archicad menus" className="flex min-w-0 flex-1 items-center">
        <FittingRow
          className="h-6"
          more={(from) => (
            <BarMenu label={<OverflowIcon />} name="More menus" className="px-1.5">
              {MENUS.slice(from).map((menu) => (
                <Submenu key={menu.label} label={menu.label} parts={Menubar}>
                  <MenuItems {...menu} />
                </Submenu>
              ))}
            </BarMenu>
          )}
        >
          {MENUS.map((menu) => (
            <BarMenu key={menu.label} label={menu.label} className="px-3 @max-[760px]/editor:px-2">
              <MenuItems {...menu} />
            </BarMenu>
          ))}
        </FittingRow>
      </Menubar.Root>
      <ProjectButtons />
    </div>
  );
}

interface BarMenuProps {
  readonly label: ReactNode;
  /** Accessible name, for a label without text. */
  readonly name?: string;
  readonly className: string;
  readonly children: ReactNode;
}

function BarMenu({ label, name, className, children }: BarMenuProps) {
  return (
    <Menubar.Menu>
      <Menubar.Trigger
        aria-label={name}
        title={name}
        className={cn(
          'focus-inset flex h-6 shrink-0 items-center rounded-[5px] text-(--ac-text) text-base',
          'hover:bg-(--ac-hover) data-[state=open]:bg-(--ac-open)',
          className,
        )}
      >
        {label}
      </Menubar.Trigger>
      <Menubar.Portal>
        <Menubar.Content
          align="start"
          sideOffset={3}
          collisionPadding={8}
          className={cn(menuLook.surface, 'max-h-(--radix-menubar-content-available-height)')}
          // Leaves the focus on the drawing, which handles Space and the letters of tools.
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          {children}
        </Menubar.Content>
      </Menubar.Portal>
    </Menubar.Menu>
  );
}

function MenuItems({ label, entries }: (typeof MENUS)[number]) {
  if (label === 'Window') return <WindowMenuList entries={entries} />;
  return <MenuEntryList entries={entries} parts={Menubar} />;
}

/** Window menu, which also lists the open views. */
function WindowMenuList({ entries }: { readonly entries: readonly MenuEntry[] }) {
  const views = useArchicadSelector((state) => state.openViews);
  const hasViews = views.length > 0;
  return (
    <>
      <MenuEntryList entries={entries} parts={Menubar} checks={hasViews} />
      {hasViews && <Menubar.Separator className={menuLook.separator} />}
      {views.map((view) => (
        <ViewItem key={view.id} view={view} />
      ))}
    </>
  );
}

function ViewItem({ view }: { readonly view: EditorView }) {
  const { store } = useArchicad();
  const title = useArchicadSelector(({ plan }) => viewTabTitle(view, plan));
  const isActive = useArchicadSelector((state) => activeView(state) === view);
  return (
    <Menubar.Item
      role="menuitemcheckbox"
      aria-checked={isActive}
      title={title}
      className={cn(menuLook.item, menuLook.checks)}
      onSelect={() => store.getState().activateView(view.id)}
    >
      {isActive && <CheckIcon className={menuLook.check} />}
      <span className="max-w-[320px] truncate">{title}</span>
    </Menubar.Item>
  );
}

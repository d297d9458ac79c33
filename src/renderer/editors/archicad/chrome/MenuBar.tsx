import { Menubar } from 'radix-ui';
import { cn } from '../../../kit/cn';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { EditorView } from '../editorTypes';
import { activeView, viewTabTitle } from '../store/readers';
import { CheckIcon } from './icons/controls';
import { MENU_SURFACE, MenuEntryList } from './MenuEntryList';
import { archicadMenus, type MenuEntry } from './menuEntries';
import { menuLook } from './menuLook';
import { ProjectButtons } from './ProjectButtons';
import { Strip } from './Strip';

export function MenuBar() {
  return (
    <div className="flex h-[30px] shrink-0 items-center border-(--ac-separator) border-b bg-(--ac-title) pr-1.5 pl-1">
      <Menubar.Root asChild aria-label="Archicad menus">
        <Strip className="min-w-0">
          {archicadMenus.map(({ id, label, entries }) => (
            <Menubar.Menu key={id}>
              <Menubar.Trigger
                className={cn(
                  'focus-inset h-6 shrink-0 rounded-[5px] px-3 text-(--ac-text) text-base',
                  'hover:bg-(--ac-hover) data-[state=open]:bg-(--ac-open)',
                )}
              >
                {label}
              </Menubar.Trigger>
              <Menubar.Portal>
                <Menubar.Content
                  align="start"
                  sideOffset={3}
                  collisionPadding={8}
                  className={cn(MENU_SURFACE, 'max-h-(--radix-menubar-content-available-height)')}
                  // Back to the drawing: Space and the letters of tools are for it.
                  onCloseAutoFocus={(event) => event.preventDefault()}
                >
                  {id === 'window' ? (
                    <WindowMenuList entries={entries} />
                  ) : (
                    <MenuEntryList entries={entries} parts={Menubar} />
                  )}
                </Menubar.Content>
              </Menubar.Portal>
            </Menubar.Menu>
          ))}
        </Strip>
      </Menubar.Root>
      <span className="flex-1" />
      <ProjectButtons />
    </div>
  );
}

/** With the views that are open, to change between them. */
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

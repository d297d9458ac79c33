import { DropdownMenu } from 'radix-ui';
import { type ComponentType, useState } from 'react';
import type { ScreenPoint } from '../../../plans/planTypes';
import { ConfirmDialog } from './ConfirmDialog';
import { DialogButton } from './dialogKit';
import * as annotations from './icons/annotations';
import * as controls from './icons/controls';
import type { EditorIcon } from './icons/drawIcon';
import * as editing from './icons/editing';
import * as infoBox from './icons/infoBox';
import * as quickOptions from './icons/quickOptions';
import * as tools from './icons/tools';
import * as views from './icons/views';
import { menuLook } from './menuLook';
import { PopupMenu } from './PopupMenu';

const SIZES = [16, 20, 32] as const;

/** Shows icons in the sizes in which they must be distinguishable, and in their default size. */
const sheet =
  (icons: Readonly<Record<string, EditorIcon>>): ComponentType =>
  () => (
    <div className="ac-chrome grid grid-cols-[repeat(auto-fill,minmax(170px,1fr))] gap-2">
      {Object.entries(icons).map(([name, Icon]) => (
        <div key={name} className="text-2xs">
          <div className="flex h-9 items-center gap-2 text-(--ac-icon)">
            {SIZES.map((size) => (
              <Icon key={size} size={size} />
            ))}
            <Icon />
          </div>
          {name.replace(/(Tool)?Icon$/, '')}
        </div>
      ))}
    </div>
  );

function Dialogs() {
  const [open, setOpen] = useState<'delete' | 'apply' | null>(null);
  return (
    <div className="ac-chrome flex items-center gap-4">
      <DialogButton onClick={() => setOpen('apply')}>Ask</DialogButton>
      <DialogButton onClick={() => setOpen('delete')}>Ask about a danger</DialogButton>
      <ConfirmDialog
        open={open !== null}
        onOpenChange={() => setOpen(null)}
        title={open === 'delete' ? 'Delete 3 elements?' : 'Apply the queued edits?'}
        description="Archicad can take this back with its own Undo."
        confirmLabel={open === 'delete' ? 'Delete' : 'Apply'}
        destructive={open === 'delete'}
        onConfirm={() => new Promise((done) => setTimeout(done, 1000))}
      />
    </div>
  );
}

const EDIT = ['Drag', 'Paste', 'Delete'];
const LAYERS = Array.from({ length: 80 }, (_, at) => `Layer ${at}`);

function Menus() {
  const [menu, setMenu] = useState<(ScreenPoint & { readonly items: readonly string[] }) | null>(null);
  const [chosen, setChosen] = useState('Nothing');
  return (
    <div className="ac-chrome flex items-center gap-4">
      <DialogButton onClick={({ clientX: x, clientY: y }) => setMenu({ x, y, items: EDIT })}>
        Edit
      </DialogButton>
      <DialogButton onClick={() => setMenu({ x: innerWidth, y: innerHeight, items: LAYERS })}>
        Layers in the corner
      </DialogButton>
      <output>{chosen} chosen</output>
      {menu && (
        <PopupMenu x={menu.x} y={menu.y} fixed aria-label="Menu" onClose={() => setMenu(null)}>
          {menu.items.map((item) => (
            <DropdownMenu.Item
              key={item}
              disabled={item === 'Paste'}
              className={menuLook.item}
              onSelect={() => setChosen(item)}
            >
              {item}
            </DropdownMenu.Item>
          ))}
        </PopupMenu>
      )}
    </div>
  );
}

export default {
  Dialogs,
  Menus,
  'Tools of the Toolbox': sheet(tools),
  'Commands of the toolbar, the menus and the pet palette': sheet(editing),
  'Quick Options': sheet(quickOptions),
  'Info Box': sheet(infoBox),
  'Info Box of annotations': sheet(annotations),
  'Views and the Navigator': sheet(views),
  'Small controls': sheet(controls),
};

import { type ComponentType, useState } from 'react';
import { Row } from '../../../kit/gallery/Row';
import { ConfirmDialog } from './ConfirmDialog';
import { DialogButton } from './dialogKit';
import * as controls from './icons/controls';
import type { EditorIcon } from './icons/drawIcon';
import * as editing from './icons/editing';
import * as infoBox from './icons/infoBox';
import * as quickOptions from './icons/quickOptions';
import * as tools from './icons/tools';
import * as views from './icons/views';
import { PopupMenu } from './PopupMenu';

const SIZES = [16, 20, 32] as const;

/** A sheet of icons, each in the sizes at which it must be told from the others, and in its own. */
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
    <Row>
      <DialogButton onClick={() => setOpen('apply')}>Ask</DialogButton>
      <DialogButton onClick={() => setOpen('delete')}>Ask about a danger</DialogButton>
      <ConfirmDialog
        open={open !== null}
        onOpenChange={() => setOpen(null)}
        title={open === 'delete' ? 'Delete 3 elements?' : 'Apply the edits that waited?'}
        description="Archicad can take this back with its own Undo."
        confirmLabel={open === 'delete' ? 'Delete' : 'Apply'}
        destructive={open === 'delete'}
        onConfirm={() => new Promise((done) => setTimeout(done, 1000))}
      />
    </Row>
  );
}

function Menu() {
  const [at, setAt] = useState<{ readonly x: number; readonly y: number } | null>(null);
  return (
    <Row>
      <DialogButton data-menu-toggle onClick={({ clientX: x, clientY: y }) => setAt(at ? null : { x, y })}>
        Menu
      </DialogButton>
      {at && (
        <PopupMenu
          {...at}
          fixed
          items={[
            { id: 'drag', label: 'Drag', icon: <tools.ArrowToolIcon />, shortcut: '⌘D', checked: true },
            { id: 'paste', label: 'Paste', disabled: true, title: 'Paste: nothing was copied' },
            'separator',
            { id: 'delete', label: 'Delete', icon: <views.DeleteIcon />, shortcut: '⌫' },
          ]}
          onChoose={() => {}}
          onClose={() => setAt(null)}
        />
      )}
    </Row>
  );
}

export default {
  Dialogs,
  Menu,
  'Tools of the Toolbox': sheet(tools),
  'Commands of the toolbar, the menus and the pet palette': sheet(editing),
  'Quick Options': sheet(quickOptions),
  'Info Box': sheet(infoBox),
  'Views and the Navigator': sheet(views),
  'Small controls': sheet(controls),
};

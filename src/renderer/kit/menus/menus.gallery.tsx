import { Copy, FolderOpen, Pencil, Trash2 } from 'lucide-react';
import { useCallback, useState } from 'react';
import { GlassButton } from '../controls/GlassButton';
import { Hint, Tooltip, TooltipContent, TooltipTrigger } from '../controls/Tooltip';
import { Row } from '../gallery/Row';
import { ContextMenu } from './ContextMenu';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from './Menu';
import type { MenuEntry } from './MenuEntries';
import { Popover, PopoverContent, PopoverTrigger } from './Popover';

function FileMenu() {
  const [hidden, setHidden] = useState(true);
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <GlassButton size="sm">Open menu</GlassButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="w-56">
        <DropdownMenuLabel>Ground floor.pln</DropdownMenuLabel>
        <DropdownMenuItem>
          <FolderOpen />
          Open
        </DropdownMenuItem>
        <DropdownMenuItem>
          <Pencil />
          Rename
        </DropdownMenuItem>
        <DropdownMenuItem disabled>
          <Copy />
          Duplicate
        </DropdownMenuItem>
        <DropdownMenuSub>
          <DropdownMenuSubTrigger inset>Open with</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <DropdownMenuItem>Archicad</DropdownMenuItem>
            <DropdownMenuItem>Default app</DropdownMenuItem>
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <DropdownMenuSeparator />
        <DropdownMenuCheckboxItem checked={hidden} onCheckedChange={setHidden}>
          Show hidden files
        </DropdownMenuCheckboxItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive">
          <Trash2 />
          Move to trash
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function CornerMenu() {
  const [open, setOpen] = useState(false);
  const close = useCallback(() => setOpen(false), []);
  const entries: readonly MenuEntry[] = [
    { kind: 'heading', label: 'Ground floor.pln' },
    {
      kind: 'submenu',
      label: 'New file',
      entries: [{ kind: 'item', label: 'Text file', hint: '.txt', onSelect: close }],
    },
    { kind: 'separator' },
    { kind: 'item', label: 'Move to trash', icon: <Trash2 />, hint: 'Del', danger: true, onSelect: close },
  ];
  return (
    <>
      <GlassButton size="sm" onClick={() => setOpen(true)}>
        Open in the corner
      </GlassButton>
      {open && <ContextMenu x={innerWidth - 5} y={innerHeight - 5} entries={entries} onClose={close} />}
    </>
  );
}

export default {
  Menu: FileMenu,
  'Context menu': CornerMenu,
  Popover: () => (
    <Popover>
      <PopoverTrigger asChild>
        <GlassButton size="sm">Open popover</GlassButton>
      </PopoverTrigger>
      <PopoverContent align="start">The model has changed since this plan was drawn.</PopoverContent>
    </Popover>
  ),
  Tooltips: () => (
    <Row>
      <Hint content="Toggle explorer (Ctrl+B)">
        <GlassButton size="sm">Short form</GlassButton>
      </Hint>
      <Tooltip>
        <TooltipTrigger asChild>
          <GlassButton size="sm">With arrow</GlassButton>
        </TooltipTrigger>
        <TooltipContent side="right" hideArrow={false}>
          Reads the open model again
        </TooltipContent>
      </Tooltip>
    </Row>
  ),
};

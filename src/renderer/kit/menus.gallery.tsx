import { Copy, FolderOpen, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { GlassButton } from './GlassButton';
import { Row } from './gallery/Row';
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
import { Popover, PopoverContent, PopoverTrigger } from './Popover';
import { Hint, Tooltip, TooltipContent, TooltipTrigger } from './Tooltip';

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

export default {
  Menu: FileMenu,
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

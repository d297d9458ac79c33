import { useState } from 'react';
import { GlassInput } from '../controls/Field';
import { GlassButton } from '../controls/GlassButton';
import { Hint } from '../controls/Tooltip';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../menus/Menu';
import { ConfirmActionDialog } from './ConfirmActionDialog';
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from './Dialog';

const wait = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

function Confirm({ label, fails = false }: { readonly label: string; readonly fails?: boolean }) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <GlassButton size="sm" onClick={() => setOpen(true)}>
        {label}
      </GlassButton>
      <ConfirmActionDialog
        open={open}
        onOpenChange={setOpen}
        title="Delete “Riverside school”?"
        description="Its chats are deleted for everyone. The files in the folder stay where they are."
        confirmLabel="Delete"
        destructive
        onConfirm={async () => {
          await wait(400);
          if (fails) throw new Error('refused');
        }}
      />
    </>
  );
}

export default {
  Dialog: () => (
    <Dialog>
      <DialogTrigger asChild>
        <GlassButton size="sm">Open dialog</GlassButton>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>New project</DialogTitle>
          <DialogDescription>A project is a folder on this computer with chats beside it.</DialogDescription>
        </DialogHeader>
        <GlassInput aria-label="Name" placeholder="Name" />
        <DialogFooter className="sm:items-center">
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <GlassButton size="sm" variant="ghost" className="sm:mr-auto">
                Menu in a dialog
              </GlassButton>
            </DropdownMenuTrigger>
            <DropdownMenuContent side="top" align="start">
              <DropdownMenuItem>Above the dialog</DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
          <DialogClose asChild>
            <GlassButton size="sm">Cancel</GlassButton>
          </DialogClose>
          <Hint content="Makes the folder and opens it">
            <GlassButton size="sm" variant="primary">
              Create
            </GlassButton>
          </Hint>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  ),
  'Confirm dialog': () => <Confirm label="Delete project" />,
  'Confirm dialog whose action fails': () => <Confirm label="Delete and fail" fails />,
};

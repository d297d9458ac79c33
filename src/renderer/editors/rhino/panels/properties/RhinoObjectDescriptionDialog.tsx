import { GlassButton } from '../../../../kit/controls/GlassButton';
import { Dialog, DialogContent, DialogTitle } from '../../../../kit/dialogs/Dialog';

export interface RhinoObjectDescriptionDialogProps {
  readonly text: string;
  onClose(): void;
}

export function RhinoObjectDescriptionDialog({ text, onClose }: RhinoObjectDescriptionDialogProps) {
  function save(): void {
    const address = URL.createObjectURL(new Blob([text], { type: 'text/plain' }));
    const link = document.createElement('a');
    link.href = address;
    link.download = 'Object description.txt';
    link.click();
    // Delayed, because the browser reads the blob after the click.
    setTimeout(() => URL.revokeObjectURL(address), 60_000);
  }
  return (
    <Dialog open>
      <DialogContent
        showCloseButton={false}
        aria-describedby={undefined}
        className="flex max-h-[70vh] w-115 max-w-[90vw] flex-col gap-3 p-4"
        onEscapeKeyDown={(event) => event.preventDefault()}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogTitle className="font-semibold text-md">Object Description</DialogTitle>
        <pre className="selectable min-h-0 flex-1 overflow-auto whitespace-pre-wrap rounded-sm border p-2 font-mono text-xs">
          {text}
        </pre>
        <div className="flex justify-between">
          <GlassButton size="sm" onClick={save}>
            Save
          </GlassButton>
          <GlassButton size="sm" onClick={onClose}>
            Done
          </GlassButton>
        </div>
      </DialogContent>
    </Dialog>
  );
}

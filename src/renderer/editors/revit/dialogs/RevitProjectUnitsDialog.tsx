import { GlassButton } from '../../../kit/controls/GlassButton';
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../../kit/dialogs/Dialog';
import { useRevit } from '../editorContext';
import type { RevitDialogProps, RevitDocState } from '../editorTypes';

const normalPath = (path: string) => path.replaceAll('\\', '/').toLowerCase();

/** Converts identifiers such as "squareMeters" and "mass_density" to readable text. */
function readable(value: unknown): string {
  if (typeof value !== 'string') return value === null || value === undefined ? '' : String(value);
  const spaced = value.replaceAll('_', ' ').replace(/([a-z])([A-Z])/g, '$1 $2');
  return spaced.replace(/(^|\s)\S/g, (first) => first.toUpperCase());
}

/** Returns the units of the document. If Revit doesn't list it, the units of the active document are used. */
function projectUnits({
  src,
  status,
}: Pick<RevitDocState, 'src' | 'status'>): readonly (readonly [quantity: string, unit: string])[] {
  const documents = status?.documents ?? [];
  const document =
    documents.find(({ path }) => normalPath(path) === normalPath(src)) ??
    documents.find(({ active }) => active === true) ??
    documents[0];
  return Object.entries(document?.units ?? {}).map(([quantity, unit]) => [
    readable(quantity),
    readable(unit),
  ]);
}

/** Shows the units of the document. */
export function RevitProjectUnitsDialog({ isOpen, onClose }: RevitDialogProps) {
  const src = useRevit((state) => state.src);
  const status = useRevit((state) => state.status);
  const units = projectUnits({ src, status });
  return (
    <Dialog open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="sm:max-w-sm">
        <DialogHeader>
          <DialogTitle>Project Units</DialogTitle>
        </DialogHeader>
        {units.length === 0 ? (
          <p className="text-ink-2">The bridge has not reported the document's units yet.</p>
        ) : (
          <table className="selectable w-full">
            <tbody>
              {units.map(([quantity, unit]) => (
                <tr key={quantity} className="border-line border-b">
                  <th scope="row" className="py-1.5 text-left font-normal text-ink-2">
                    {quantity}
                  </th>
                  <td className="text-right">{unit}</td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
        <DialogDescription className="text-ink-3 text-sm">
          Values in this tab are shown in millimetres and degrees; changing the project units comes in a later
          version.
        </DialogDescription>
        <DialogFooter>
          <DialogClose asChild>
            <GlassButton size="sm">Close</GlassButton>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

import { type ReactNode, useId, useRef, useState } from 'react';
import { toast } from 'sonner';
import { cn } from '../../../../kit/cn';
import { GlassInput } from '../../../../kit/controls/Field';
import { Dialog, DialogDescription } from '../../../../kit/dialogs/Dialog';
import { explainInvalidInput, type TypedKind, valueIn } from '../../../../kit/text/typedNumber';
import type { PlanPointer } from '../../../../plans/planTypes';
import { ArchicadDialog, DialogButton, DialogTitleBar, OkCancelFooter } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';
import { type FilletedNode, filletNode } from '../nodes/areaEdits';
import { resizeTool } from '../reshape/resize';
import { chamferOrFillet, copiesFrom, ratioFrom } from './dialogValues';
import { startAt } from './heldSelection';
import { modifySettings } from './modifySettings';
import { multiplyTool } from './multiply';

/**
 * Last values typed in the dialogs of this file, which ask for numbers before an edit or a tool. They are
 * kept even after Cancel.
 */

const typed = { ...modifySettings, elevation: 1 };

function useLastTyped<Name extends keyof typeof typed>(name: Name) {
  const [value, setValue] = useState(typed[name]);
  const type = (next: (typeof typed)[Name]) => {
    typed[name] = next;
    setValue(next);
  };
  return [value, type] as const;
}

export interface MultiplyDialogProps {
  /** Click that opened the dialog. It becomes the first click of the tool. */
  readonly seed?: PlanPointer;
}

export function MultiplyDialog({ seed }: MultiplyDialogProps) {
  const editor = useArchicad();
  const [settings, setSettings] = useLastTyped('multiply');
  const { count, mode, distribute } = settings;
  return (
    <NumbersDialog
      title="Multiply"
      description="Copies of the selection, placed on the plan after OK."
      onOk={() => {
        modifySettings.multiply = settings;
        if (seed) startAt(editor, multiplyTool, seed);
        else editor.tools.start(multiplyTool);
      }}
    >
      <Amount
        label="Number of copies"
        kind="number"
        value={count}
        onType={(typed) => setSettings({ ...settings, count: copiesFrom(typed) })}
      />
      <Choice
        label="Action"
        options={[
          ['drag', 'Drag'],
          ['rotate', 'Rotate'],
        ]}
        value={mode}
        onChoose={(chosen) => setSettings({ ...settings, mode: chosen })}
      />
      <Choice
        label="Spacing"
        options={[
          ['apart', 'Each copy apart'],
          ['spread', 'Spread over the vector'],
        ]}
        value={distribute ? 'spread' : 'apart'}
        onChoose={(chosen) => setSettings({ ...settings, distribute: chosen === 'spread' })}
      />
    </NumbersDialog>
  );
}

export function ResizeDialog() {
  const { tools } = useArchicad();
  const [settings, setSettings] = useLastTyped('resize');
  const { ratio, copy } = settings;
  return (
    <NumbersDialog
      title="Resize"
      description="The selection scaled about a point you click after OK."
      okDisabled={Math.abs(ratio - 1) <= 1e-6}
      onOk={() => {
        modifySettings.resize = settings;
        tools.start(resizeTool);
      }}
    >
      <Amount
        label="Resize ratio (%)"
        kind="share"
        value={Math.round(ratio * 10_000) / 100}
        onType={(typed) => setSettings({ ...settings, ratio: ratioFrom(typed) })}
      />
      <label className="col-span-2 flex items-center gap-2">
        <input
          type="checkbox"
          className="accent-(--ac-accent)"
          checked={copy}
          onChange={({ target }) => setSettings({ ...settings, copy: target.checked })}
        />
        Keep the originals (resize copies)
      </label>
    </NumbersDialog>
  );
}

export function ElevateDialog() {
  const { edits } = useArchicad();
  const [height, setHeight] = useLastTyped('elevation');
  return (
    <NumbersDialog
      title="Elevate"
      description="Moves the selection up, or down with a negative height."
      className="sm:max-w-[340px]"
      okDisabled={height === 0}
      onOk={() => void edits.runEdit({ op: 'ac.move', by: [0, 0, height] })}
    >
      <Amount label="Elevation (mm)" kind="length" value={millimetres(height)} onType={setHeight} />
    </NumbersDialog>
  );
}

export interface FilletDialogProps {
  /** Default: the corner between the two selected elements. */
  readonly node?: FilletedNode;
}

export function FilletDialog({ node }: FilletDialogProps) {
  const editor = useArchicad();
  const [settings, setSettings] = useLastTyped('fillet');
  const { mode, radius, distance2 } = settings;
  const isChamfer = mode === 'chamfer';
  return (
    <NumbersDialog
      title="Fillet/Chamfer"
      description={filletText(node)}
      okDisabled={radius <= 0}
      onOk={() => {
        modifySettings.fillet = settings;
        if (node) {
          const fillet = { mode, radius, ...(distance2 !== null && { distance2 }) };
          void filletNode(editor, node, fillet).then((refusal) => refusal && toast.message(refusal));
          return;
        }
        const [a, b, ...more] = editor.store.getState().selected;
        if (a === undefined || b === undefined || more.length > 0) return;
        void editor.edits.runEdit({ op: 'ac.geom', ...chamferOrFillet(settings, [a, b]) }, [a, b]);
      }}
    >
      <Choice
        label="Corner"
        options={[
          ['fillet', 'Fillet'],
          ['chamfer', 'Chamfer'],
        ]}
        value={mode}
        onChoose={(chosen) => setSettings({ ...settings, mode: chosen })}
      />
      <Amount
        label={isChamfer ? 'Distance along the first (mm)' : 'Radius (mm)'}
        kind="length"
        value={millimetres(radius)}
        onType={(typed) => setSettings({ ...settings, radius: Math.max(0, typed) })}
      />
      {isChamfer && (
        <Amount
          label="Along the second (mm)"
          kind="length"
          value={distance2 === null ? '' : millimetres(distance2)}
          placeholder={String(millimetres(radius))}
          onType={(typed) => setSettings({ ...settings, distance2: Math.max(0, typed) })}
          onClear={() => setSettings({ ...settings, distance2: null })}
        />
      )}
    </NumbersDialog>
  );
}

const millimetres = (metres: number) => Math.round(metres * 10_000) / 10;

function filletText(node: FilletedNode | undefined): string {
  if (!node) return 'The corner of the two selected walls or lines.';
  return node.all ? 'Every node of this polygon.' : 'This node of the polygon.';
}

interface NumbersDialogProps {
  readonly title: string;
  readonly description: string;
  readonly className?: string;
  readonly okDisabled?: boolean;
  onOk(): void;
  readonly children: ReactNode;
}

function NumbersDialog(props: NumbersDialogProps) {
  const { title, description, className = 'sm:max-w-[380px]', okDisabled, onOk, children } = props;
  const { store } = useArchicad();
  const { closeDialog: close } = store.getState();
  const [selected] = useState(() => store.getState().selected);
  const form = useRef<HTMLFormElement>(null);
  const confirm = () => {
    const invalidField = form.current?.querySelector<HTMLInputElement>('[aria-invalid=true]');
    if (invalidField) {
      explainInvalidInput(invalidField.dataset.kind as TypedKind, invalidField.value);
      invalidField.focus();
      return;
    }
    if (okDisabled) return;
    close();
    // The dialog is about the elements that were selected when it opened. Meanwhile, the user may have selected
    // others in Archicad.
    if (store.getState().selected !== selected) store.getState().setSelected(selected);
    onOk();
  };
  return (
    <Dialog open onOpenChange={close}>
      <ArchicadDialog
        className={className}
        onOpenAutoFocus={(event) => {
          // Focuses the first number field, even if buttons come before it, so that the user can type a
          // number and press Enter.
          event.preventDefault();
          form.current?.querySelector('input')?.focus();
        }}
      >
        <DialogTitleBar title={title} />
        <form
          ref={form}
          className="grid grid-cols-[auto_1fr] items-center gap-x-3 gap-y-2 p-3"
          onSubmit={(event) => {
            event.preventDefault();
            confirm();
          }}
        >
          <DialogDescription className="col-span-2 text-(--ac-text-2) text-sm">
            {description}
          </DialogDescription>
          {children}
          {/* Without a submit button, Enter does nothing in a form with several fields. */}
          <button type="submit" hidden />
        </form>
        <OkCancelFooter okDisabled={okDisabled === true} onCancel={close} onOk={confirm} />
      </ArchicadDialog>
    </Dialog>
  );
}

interface AmountProps {
  readonly label: string;
  readonly kind: TypedKind;
  /** Displayed value. Lengths are in millimetres. */
  readonly value: number | string;
  readonly placeholder?: string;
  /** Called with each valid value while the user types. */
  onType(value: number): void;
  /** Called when the field is cleared. Without it, an empty field is invalid. */
  onClear?(): void;
}

/**
 * Number field that keeps the typed text until it loses the focus, and invalid text until it is corrected.
 */
function Amount({ label, kind, value, placeholder, onType, onClear }: AmountProps) {
  const id = useId();
  const [typed, setTyped] = useState<string | null>(null);
  const isInvalid = typed !== null && valueIn(kind, typed) === null && !(typed === '' && onClear);
  return (
    <>
      <label htmlFor={id} className="whitespace-nowrap">
        {label}
      </label>
      <GlassInput
        id={id}
        data-kind={kind}
        aria-invalid={isInvalid}
        inputMode="decimal"
        autoComplete="off"
        placeholder={placeholder}
        className="h-[22px] rounded-[5px] px-1.5 text-sm"
        value={typed ?? value}
        onFocus={({ target }) => target.select()}
        onBlur={() => isInvalid || setTyped(null)}
        onChange={({ target }) => {
          setTyped(target.value);
          const accepted = valueIn(kind, target.value);
          if (accepted !== null) onType(accepted);
          else if (target.value === '') onClear?.();
        }}
      />
    </>
  );
}

interface ChoiceProps<Value extends string> {
  readonly label: string;
  readonly options: readonly (readonly [value: Value, text: string])[];
  readonly value: Value;
  onChoose(value: Value): void;
}

function Choice<Value extends string>({ label, options, value, onChoose }: ChoiceProps<Value>) {
  const id = useId();
  return (
    <>
      <span id={id}>{label}</span>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset and its legend don't fit into the grid. */}
      <div role="group" aria-labelledby={id} className="flex gap-1">
        {options.map(([option, text]) => (
          <DialogButton
            key={option}
            aria-pressed={option === value}
            className={cn(
              'min-w-0 flex-auto whitespace-nowrap px-1',
              option === value && 'bg-(--ac-selected)',
            )}
            onClick={() => onChoose(option)}
          >
            {text}
          </DialogButton>
        ))}
      </div>
    </>
  );
}

import { type ReactNode, useId, useRef, useState } from 'react';
import { toast } from 'sonner';
import { cn } from '../../../../kit/cn';
import { Dialog, DialogDescription } from '../../../../kit/Dialog';
import { GlassInput } from '../../../../kit/Field';
import type { PlanPointer } from '../../../../plans/planTypes';
import { ArchicadDialog, DialogButton, DialogTitleBar, OkCancelFooter } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';
import { type FilletedNode, filletNode } from '../nodes/areaEdits';
import { resizeTool } from '../reshape/resize';
import { chamferOrFillet, copiesIn, millimetresIn, ratioIn } from './dialogValues';
import { startAt } from './heldSelection';
import { modifySettings } from './modifySettings';
import { multiplyTool } from './multiply';

/** They ask for numbers before an edit or a tool. What was typed stays until the next time, also after Cancel. */

const typed = { ...modifySettings, elevation: '1000' };

function useLastTyped<Name extends keyof typeof typed>(name: Name) {
  const [value, setValue] = useState(typed[name]);
  const type = (next: (typeof typed)[Name]) => {
    typed[name] = next;
    setValue(next);
  };
  return [value, type] as const;
}

export interface MultiplyDialogProps {
  /** The click that opened it, with which its tool begins. */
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
        min={1}
        max={500}
        value={count}
        onType={(text) => setSettings({ ...settings, count: copiesIn(text) })}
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
        min={1}
        value={Math.round(ratio * 10_000) / 100}
        onType={(text) => setSettings({ ...settings, ratio: ratioIn(text) })}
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
  const [text, setText] = useLastTyped('elevation');
  const height = millimetresIn(text);
  return (
    <NumbersDialog
      title="Elevate"
      description="Moves the selection up, or down with a negative height."
      className="sm:max-w-[340px]"
      okDisabled={height === 0}
      onOk={() => void edits.runEdit({ op: 'ac.move', by: [0, 0, height] })}
    >
      <Amount label="Elevation (mm)" value={text} onType={setText} />
    </NumbersDialog>
  );
}

export interface FilletDialogProps {
  /** Without it, it is about the two selected elements. */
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
        min={0}
        value={Math.round(radius * 1000)}
        onType={(text) => setSettings({ ...settings, radius: Math.max(0, millimetresIn(text)) })}
      />
      {isChamfer && (
        <Amount
          label="Along the second (mm)"
          min={0}
          value={distance2 === null ? '' : Math.round(distance2 * 1000)}
          placeholder={String(Math.round(radius * 1000))}
          onType={(text) => {
            const typed = text === '' ? null : Math.max(0, millimetresIn(text));
            setSettings({ ...settings, distance2: typed });
          }}
        />
      )}
    </NumbersDialog>
  );
}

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
  const { closeDialog: close } = useArchicad().store.getState();
  const form = useRef<HTMLFormElement>(null);
  const confirm = () => {
    if (okDisabled) return;
    close();
    onOk();
  };
  return (
    <Dialog open onOpenChange={close}>
      <ArchicadDialog
        className={className}
        onOpenAutoFocus={(event) => {
          // People type the number and press Enter, also where a choice stands before it.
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
          {/* Enter sends a form of several fields only when it has a button for that. */}
          <button type="submit" hidden />
        </form>
        <OkCancelFooter okDisabled={okDisabled === true} onCancel={close} onOk={confirm} />
      </ArchicadDialog>
    </Dialog>
  );
}

interface AmountProps {
  readonly label: string;
  readonly value: number | string;
  readonly min?: number;
  readonly max?: number;
  readonly placeholder?: string;
  onType(text: string): void;
}

/** While somebody types, the text stays as it is, whatever it is taken for. */
function Amount({ label, value, onType, ...rest }: AmountProps) {
  const id = useId();
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <>
      <label htmlFor={id} className="whitespace-nowrap">
        {label}
      </label>
      <GlassInput
        {...rest}
        id={id}
        type="number"
        step="any"
        autoComplete="off"
        className="h-[22px] rounded-[5px] px-1.5 text-sm"
        value={typed ?? value}
        onFocus={({ target }) => target.select()}
        onBlur={() => setTyped(null)}
        onChange={({ target }) => {
          setTyped(target.value);
          onType(target.value);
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
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't lie in the grid with its legend. */}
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

import { cn } from '../../../kit/cn';
import { FittingBar } from '../../kit/FittingBar';
import { LongWait } from '../../kit/LongWait';
import { StatusProblem } from '../../kit/StatusProblem';
import { useRhinoState } from '../editorContext';
import { rhinoOsnapKinds } from '../snaps/osnapKinds';

/** Shows the pointer position, the selection and the drawing aids. */
export function RhinoStatusBar() {
  const isRead = useRhinoState(({ catalog }) => catalog !== null);
  const units = useRhinoState(({ catalog }) => catalog?.units);
  const layer = useRhinoState(({ catalog }) => catalog?.layers.find(({ current }) => current)?.name);
  const selected = useRhinoState((state) => state.selected.size);
  const waitsFor = useRhinoState(({ live }) => live?.waitsFor);
  const problem = useRhinoState(({ live }) => live?.planProblem);
  const osnaps = useRhinoState((state) => state.osnaps);
  const grid = useRhinoState((state) => state.grid);
  const gumball = useRhinoState((state) => state.gumball);
  const toggleOsnap = useRhinoState((state) => state.toggleOsnap);
  const toggleGrid = useRhinoState((state) => state.toggleGrid);
  const toggleGumball = useRhinoState((state) => state.toggleGumball);
  return (
    <footer className="flex h-6 shrink-0 items-center gap-3 overflow-x-clip whitespace-nowrap border-t px-2 text-ink-2 text-xs">
      <PointerReadout />
      {units && <span className="@max-[900px]/rhino:hidden shrink-0">{units}</span>}
      {layer && (
        <span className={cn('max-w-40 truncate', problem && '@max-[500px]/rhino:hidden')}>
          Layer: {layer}
        </span>
      )}
      {selected > 0 && <span className="shrink-0">{selected} selected</span>}
      <LongWait program="Rhino" task={waitsFor} />
      {problem && <StatusProblem text={problem} />}
      <FittingBar
        keepsList
        // The texts before the buttons appear with the model, and would move them.
        className={cn('h-5 items-center justify-end gap-x-0.5', !isRead && '*:invisible')}
        listClassName="text-xs"
      >
        {rhinoOsnapKinds.map(({ kind, label }) => (
          <Toggle
            key={kind}
            label={label}
            title={`Object snap: ${label}`}
            isOn={osnaps.has(kind)}
            onClick={() => toggleOsnap(kind)}
          />
        ))}
        <span aria-hidden="true" className="mx-1 h-3.5 w-px shrink-0 bg-line-strong" />
        <Toggle label="Grid" isOn={grid} onClick={toggleGrid} />
        <Toggle label="Gumball" isOn={gumball} onClick={toggleGumball} />
      </FittingBar>
    </footer>
  );
}

/** A separate component, because it renders again with every move of the pointer. */
function PointerReadout() {
  const pointer = useRhinoState((state) => state.pointer);
  const text = pointer?.map((value, at) => `${'xyz'[at]} ${value.toFixed(3)}`).join('  ');
  return (
    <span className="@max-[400px]/rhino:hidden min-w-52.5 shrink-0 whitespace-pre font-mono tabular-nums">
      {text}
    </span>
  );
}

interface ToggleProps {
  readonly label: string;
  readonly title?: string;
  readonly isOn: boolean;
  onClick(): void;
}

const Toggle = ({ label, title, isOn, onClick }: ToggleProps) => (
  <button
    type="button"
    title={title}
    aria-pressed={isOn}
    className={cn(
      'h-5 shrink-0 rounded-sm px-1.5 hover:bg-hover',
      isOn ? 'bg-pressed font-medium text-ink' : 'text-ink-3',
    )}
    onClick={onClick}
  >
    {label}
  </button>
);

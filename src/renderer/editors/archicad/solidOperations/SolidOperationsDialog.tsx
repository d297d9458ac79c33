import { useMemo, useState } from 'react';
import { toast } from 'sonner';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { CornerDialog } from '../chrome/CornerDialog';
import { DialogButton, DialogFooter } from '../chrome/dialogKit';
import { solidOperationLabel, solidOperations } from '../dialogs/projectChoices';
import { useArchicad, useArchicadSelector, useTabMemory } from '../editorContext';
import type { ArchicadEditor, PanelProps } from '../editorTypes';
import { SelectField } from '../fields/fields';
import { countPairs, elementNames, linkedPairs, solidPairs } from './solidLinks';

/** Maximum number of links created in one command. Users don't need more. */
const MAX_PAIRS = 10_000;

interface ChosenElements {
  readonly targets: readonly string[];
  readonly operators: readonly string[];
}

const NONE: ChosenElements = { targets: [], operators: [] };
const chosenInTabs = new WeakMap<ArchicadEditor, ChosenElements>();
/** Operation that was last used in each tab, by Archicad's name for it. */
const operationsOfTabs = new WeakMap<ArchicadEditor, string>();

/**
 * Panel for solid operations, in which operators cut or join targets. Both lists are filled from the
 * selection.
 */
export function SolidOperationsDialog({ command }: PanelProps) {
  const { src, store, edits } = useArchicad();
  const [chosen, setChosen] = useTabMemory(chosenInTabs, NONE);
  const { targets, operators } = chosen;
  const [value, setValue] = useTabMemory(operationsOfTabs, 'Subtraction');
  const [isReading, setIsReading] = useState(false);
  const pairs = countPairs(targets, operators);
  const takeSelection = (list: 'targets' | 'operators') =>
    setChosen({ ...chosen, [list]: store.getState().selected });
  function close(): void {
    setChosen(NONE);
    store.getState().closePanel(command);
  }
  /** Solid links belong to the project, even while a worksheet is shown. */
  const run = (op: ArchicadOp, label: string) => void edits.runEdit({ ...op, label }, targets, null);

  function execute(): void {
    const operation = solidOperations.find((known) => known.value === value);
    if (!operation) return;
    if (pairs > MAX_PAIRS) {
      const [pairsText, limitText] = [pairs, MAX_PAIRS].map((count) => count.toLocaleString());
      toast.error(
        `These elements form ${pairsText} pairs, but only ${limitText} can be linked at once. Choose fewer elements.`,
      );
      return;
    }
    const links = solidPairs(targets, operators).map((pair) => ({ ...pair, operation: value }));
    run({ op: 'ac.solidLink', links }, solidOperationLabel(operation, links.length));
  }

  async function removeLinks(): Promise<void> {
    setIsReading(true);
    const links = await linkedPairs(src, targets, operators);
    setIsReading(false);
    if (!links) toast.error('Archicad did not answer, so no link was removed. Try it again.');
    else if (links.length === 0) toast.message('These elements have no solid links to remove.');
    else {
      run(
        { op: 'ac.solidUnlink', links },
        links.length === 1 ? 'Remove a solid link' : `Remove ${links.length} solid links`,
      );
    }
  }

  return (
    <CornerDialog
      command={command}
      title="Solid Element Operations"
      className="w-[396px] min-[1500px]:w-[560px]"
      onClose={close}
    >
      <div className="flex min-h-0 flex-col gap-2.5 overflow-y-auto p-3">
        <p className="text-(--ac-text-2)">
          Select elements in the plan, then take them as targets or operators here; the plan stays live while
          this is open.
        </p>
        <div className="grid grid-cols-2 gap-3">
          <TakenElements title="Targets" ids={targets} onTake={() => takeSelection('targets')} />
          <TakenElements title="Operators" ids={operators} onTake={() => takeSelection('operators')} />
        </div>
        <div className="flex items-center gap-2">
          <span aria-hidden="true">Operation</span>
          <SelectField
            aria-label="Operation"
            width={288}
            value={value}
            options={solidOperations}
            onCommit={(operation) => {
              setValue(operation);
              return true;
            }}
          />
        </div>
      </div>
      <DialogFooter>
        <DialogButton
          className="mr-auto"
          disabled={pairs === 0 || isReading}
          onClick={() => void removeLinks()}
        >
          Remove Links
        </DialogButton>
        <DialogButton onClick={close}>Close</DialogButton>
        <DialogButton primary disabled={pairs === 0} onClick={execute}>
          Execute
        </DialogButton>
      </DialogFooter>
    </CornerDialog>
  );
}

interface TakenElementsProps {
  readonly title: string;
  readonly ids: readonly string[];
  onTake(): void;
}

function TakenElements({ title, ids, onTake }: TakenElementsProps) {
  const elements = useArchicadSelector(({ plan }) => plan?.elements);
  const names = useMemo(() => elementNames(elements ?? [], ids), [elements, ids]);
  const isAny = useArchicadSelector(({ selected }) => selected.length > 0);
  return (
    <section aria-label={title} className="flex min-w-0 flex-col gap-1.5">
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-medium">{title}</h3>
        <DialogButton className="min-w-0 px-1.5" disabled={!isAny} onClick={onTake}>
          Get the selection
        </DialogButton>
      </div>
      <ul className="h-[110px] overflow-y-auto rounded-[6px] border border-(--ac-field-edge) bg-(--ac-field) px-2 py-1">
        {ids.length === 0 && <li className="text-(--ac-text-3)">None yet</li>}
        {ids.map((id, at) => (
          <li key={id} className="truncate leading-5">
            {names[at]}
          </li>
        ))}
      </ul>
    </section>
  );
}

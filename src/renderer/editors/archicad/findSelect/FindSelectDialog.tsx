import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { classificationSystemsIn } from '../../../../shared/cad/archicad/answers/classifications';
import type { PlanDocument, PlanElement } from '../../../../shared/cad/plan';
import { cn } from '../../../kit/cn';
import { Dialog, DialogDescription } from '../../../kit/dialogs/Dialog';
import { countLabel } from '../../../kit/text/text';
import { missingResponseText, useResponse } from '../../kit/useResponse';
import { readArchicad } from '../archicadReads';
import { ArchicadDialog, DialogButton, DialogFooter, DialogTitleBar } from '../chrome/dialogKit';
import { MinusIcon, PlusIcon } from '../chrome/icons/controls';
import type { EditorIcon } from '../chrome/icons/drawIcon';
import { readPropertyDefinitions } from '../dialogs/propertyDefinitions';
import { useArchicad, useArchicadSelector, useTabMemory } from '../editorContext';
import type { ArchicadEditor } from '../editorTypes';
import { activePlan, activeView } from '../store/readers';
import { CriterionRow } from './CriterionRow';
import {
  type Criterion,
  criterionComplete,
  type ElementSearch,
  findSelectMemory,
  newCriterion,
  typesInPlan,
} from './criteria';
import { findElements, searchedElements } from './findElements';

/** Time in ms without a change after which the search starts. */
const DEBOUNCE_MS = 350;
/** Time in ms between attempts while Archicad does not respond. */
const RETRY_MS = 3000;

export function FindSelectDialog() {
  const plan = useArchicadSelector(activePlan);
  return plan && <FindSelect plan={plan} />;
}

/** Current search of each tab. */
const searches = new WeakMap<ArchicadEditor, ElementSearch>();

type SelectionChange = 'replace' | 'add' | 'remove';

function FindSelect({ plan }: { readonly plan: PlanDocument }) {
  const { store } = useArchicad();
  const [search, setSearch] = useTabMemory(searches, findSelectMemory.search);
  const { criteria, allStories } = search;
  /** Whether the user pressed Enter before the search had finished. */
  const [isEntered, setIsEntered] = useState(false);
  function change(changes: Partial<ElementSearch>): void {
    setIsEntered(false);
    setSearch({ ...search, ...changes });
  }
  const setCriteria = (changed: readonly Criterion[]) => change({ criteria: changed });

  const hiddenLayers = useArchicadSelector((state) => state.hiddenLayers);
  const story = useArchicadSelector((state) => {
    const view = activeView(state);
    return view?.kind === 'plan' ? view.story : null;
  });
  const scope = allStories ? null : story;
  const elements = useMemo(() => searchedElements(plan, scope, hiddenLayers), [plan, scope, hiddenLayers]);

  const types = useMemo(() => typesInPlan(plan), [plan]);
  const { properties, systems, isMissing } = useLists();
  // A new criterion may exist before the list of properties or classification systems has been read.
  const keyed = criteria.map((criterion): Criterion => {
    const { field, key } = criterion;
    const [first] = (field === 'property' && properties) || (field === 'classification' && systems) || [];
    return first && key === undefined ? { ...criterion, key: first.guid } : criterion;
  });
  const searched = useFound(elements, keyed.filter(criterionComplete));
  // Such a criterion would be ignored, and the search would find too many elements.
  const isUnsettled = keyed.some(
    ({ field }) => (field === 'property' && !properties) || (field === 'classification' && !systems),
  );
  const found = isUnsettled ? (isMissing ? 'unanswered' : 'looking') : searched;
  const ids = typeof found === 'string' ? [] : found;

  const { closeDialog: close } = store.getState();
  function changeSelection(how: SelectionChange): void {
    if (ids.length === 0) return;
    findSelectMemory.search = { criteria: keyed, allStories };
    const { selected, setSelected } = store.getState();
    const chosen = new Set(how === 'add' ? [...selected, ...ids] : ids);
    const now = how === 'remove' ? selected.filter((id) => !chosen.has(id)) : [...chosen];
    setSelected(now);
    close();
  }

  const selectFound = useEffectEvent(() => {
    setIsEntered(false);
    changeSelection('replace');
  });
  useEffect(() => {
    if (isEntered && found !== 'looking') selectFound();
  }, [isEntered, found]);

  const buttonProps = { disabled: ids.length === 0, onTake: changeSelection };
  return (
    <Dialog open onOpenChange={close}>
      <ArchicadDialog className="sm:max-w-[620px]">
        <DialogTitleBar title="Find & Select" />
        <form
          className="flex min-h-0 flex-col gap-2 overflow-y-auto p-3"
          onSubmit={(event) => {
            event.preventDefault();
            setIsEntered(true);
          }}
        >
          <DialogDescription className="text-(--ac-text-2) text-sm">
            Elements that meet every criterion{scope !== null && ' on this story'}, on shown layers.
          </DialogDescription>
          {keyed.map((criterion, at) => (
            <CriterionRow
              // biome-ignore lint/suspicious/noArrayIndexKey: criteria can be identical.
              key={at}
              criterion={criterion}
              {...{ plan, types, properties, systems }}
              onField={(field) => setCriteria(keyed.with(at, newCriterion(field, plan, story)))}
              onChange={(changes) => setCriteria(keyed.with(at, { ...criterion, ...changes }))}
              onRemove={() => setCriteria(keyed.toSpliced(at, 1))}
            />
          ))}
          <DialogButton
            className="self-start"
            onClick={() => setCriteria([...keyed, newCriterion('type', plan, story)])}
          >
            Add criterion
          </DialogButton>
          {isMissing && <p className="text-(--ac-orange)">{missingResponseText('Archicad')}</p>}
          <button type="submit" hidden />
        </form>
        <DialogFooter>
          {story !== null && (
            <label className="flex shrink-0 items-center gap-1.5">
              <input
                type="checkbox"
                className="accent-(--ac-accent)"
                checked={allStories}
                onChange={({ target }) => change({ allStories: target.checked })}
              />
              All stories
            </label>
          )}
          <output
            className={cn(
              'min-w-0 flex-1',
              found === 'unanswered' ? 'text-(--ac-orange)' : 'text-(--ac-text-2)',
            )}
          >
            {foundText(found)}
          </output>
          <DialogButton onClick={close}>Cancel</DialogButton>
          <TakeButton
            {...buttonProps}
            how="remove"
            icon={MinusIcon}
            label="Deselect"
            title="Take them out of the selection"
          />
          <TakeButton
            {...buttonProps}
            how="add"
            icon={PlusIcon}
            label="Add to selection"
            title="Add them to the selection"
          />
          <DialogButton primary disabled={buttonProps.disabled} onClick={() => changeSelection('replace')}>
            Select
          </DialogButton>
        </DialogFooter>
      </ArchicadDialog>
    </Dialog>
  );
}

interface TakeButtonProps {
  readonly how: SelectionChange;
  readonly icon: EditorIcon;
  readonly label: string;
  readonly title: string;
  readonly disabled: boolean;
  onTake(how: SelectionChange): void;
}

function TakeButton({ how, icon: Icon, label, title, disabled, onTake }: TakeButtonProps) {
  return (
    <DialogButton
      aria-label={label}
      title={title}
      disabled={disabled}
      className="min-w-0 px-1.5"
      onClick={() => onTake(how)}
    >
      <Icon />
    </DialogButton>
  );
}

/** Reads the properties and classification systems of the project. */
function useLists() {
  const { src } = useArchicad();
  const properties = useResponse(`properties ${src}`, () => readPropertyDefinitions(src));
  const systems = useResponse(`systems ${src}`, async () => {
    const answer = await readArchicad(src, 'GetClassificationSystems');
    return answer && classificationSystemsIn(answer);
  });
  return {
    properties: properties.value,
    systems: systems.value,
    isMissing: properties.isMissing || systems.isMissing,
  };
}

type Found = readonly string[] | 'looking' | 'unanswered';

function foundText(found: Found): string {
  if (found === 'looking') return 'Looking…';
  return found === 'unanswered'
    ? 'Archicad did not answer the property reads.'
    : countLabel(found.length, 'element');
}

/** Returns the GUIDs of the elements that meet all criteria. Searches again after each change. */
function useFound(elements: readonly PlanElement[], criteria: readonly Criterion[]): Found {
  const { src } = useArchicad();
  const [found, setFound] = useState<Found>('looking');
  const criteriaKey = JSON.stringify(criteria);
  useEffect(() => {
    const change = new AbortController();
    async function search(): Promise<void> {
      const ids = await findElements(src, elements, JSON.parse(criteriaKey), change.signal);
      if (change.signal.aborted) return;
      setFound(ids ?? 'unanswered');
      if (!ids) timer = setTimeout(() => void search(), RETRY_MS);
    }
    setFound('looking');
    let timer = setTimeout(() => void search(), DEBOUNCE_MS);
    return () => {
      change.abort();
      clearTimeout(timer);
    };
  }, [src, elements, criteriaKey]);
  return found;
}

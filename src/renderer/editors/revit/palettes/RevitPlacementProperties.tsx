import { useState } from 'react';
import { toast } from 'sonner';
import { useShallow } from 'zustand/react/shallow';
import { missingUnitMessage } from '../../../kit/text/typedNumber';
import { runningRevitTool } from '../commands/table';
import { useRevit, useRevitStore } from '../editorContext';
import type { RevitPlacementRowContext, RevitToolSpec } from '../editorTypes';
import { useOptionLists } from '../options/useOptionLists';
import { activeRevitView, revitViewIdOf, storyOf } from '../store/readers';
import { PaletteFrame } from './PaletteFrame';
import { RevitParamEditor } from './params/RevitParamEditor';
import { RevitParamGroupRow, RevitParamLine, useOpenGroups } from './params/RevitParamGroupTable';
import { RevitTypeSelector } from './params/RevitTypeSelector';
import { shownPlacementValue, typedPlacementValue, withType } from './placementValues';
import { modelLevels } from './shownSelection';
import { useViewPhase } from './useViewPhase';
import { revitRecordOfView } from './viewRows';

/** Text shown instead of the family while no type is selected. */
const TYPE_LISTS = { reading: 'Reading the types…', failed: 'Revit did not list its types', read: '' };

/**
 * Properties of the elements that the running tool will place. Changes are sent to Revit only when an element
 * is placed.
 */
export function RevitPlacementProperties() {
  const store = useRevitStore();
  const placement = useRevit((state) => state.placement);
  const toolUi = useRevit((state) => state.toolUi);
  const tool = placement?.tool;
  const spec = useRevit(runningRevitTool);
  const { elements, fixedType, sizes, rows: ownRows = [] } = spec?.settings ?? {};
  const context = useRowContext(spec);
  const groupState = useOpenGroups();
  const [commitTyped, setCommitTyped] = useState<(() => void) | null>(null);
  if (!placement || !tool) return null;

  const { type, categories, typeList } = placement;
  const groups = ownRows
    .map(({ label, rows }) => ({ label, rows: rows.filter(({ when }) => !when || when(placement)) }))
    .filter(({ rows }) => rows.length > 0);
  return (
    <PaletteFrame
      status={toolUi && <span className="truncate text-accent-ink">Placing {toolUi.label}</span>}
      selector={
        <RevitTypeSelector
          mode="placement"
          categories={fixedType ? [] : categories}
          categoryLabel={type?.categoryName ?? toolUi?.label ?? null}
          family={fixedType?.family ?? (type ? (type.family ?? '') : TYPE_LISTS[typeList ?? 'read'])}
          type={fixedType?.type ?? type?.name ?? 'Default type'}
          currentTypeId={type?.id ?? null}
          readOnly={fixedType !== undefined}
          onPick={(picked) => store.getState().updatePlacement((current) => withType(current, picked, sizes))}
        />
      }
      scope={{ text: `New ${elements ?? type?.categoryName ?? 'Components'}` }}
      apply={{ title: 'Apply the value being typed', onPress: commitTyped }}
    >
      <div key={tool}>
        {groups.map(({ label, rows }) => (
          <RevitParamGroupRow key={label} label={label} {...groupState(label)}>
            {rows.map((row) => (
              <RevitParamLine key={row.key} name={row.name}>
                <RevitParamEditor
                  label={row.name}
                  kind={row.kind}
                  {...shownPlacementValue(row, placement, context)}
                  onCommit={(text, option) => {
                    const value = typedPlacementValue(row.kind, text, option);
                    if (value === undefined) {
                      const missingUnit = row.kind === 'mm' ? missingUnitMessage(text) : null;
                      toast.error(missingUnit ?? `"${text}" is not a value Revit accepts for ${row.name}`);
                      return;
                    }
                    // Another tool may be running by now, and its values must not be changed.
                    store
                      .getState()
                      .updatePlacement((now) =>
                        now.tool === tool ? { values: { ...now.values, [row.key]: value } } : {},
                      );
                  }}
                  onDirty={(leave) => setCommitTyped(() => leave)}
                />
              </RevitParamLine>
            ))}
          </RevitParamGroupRow>
        ))}
      </div>
    </PaletteFrame>
  );
}

function useRowContext(spec: RevitToolSpec | null): RevitPlacementRowContext {
  const { systems } = useOptionLists(spec);
  const state = useRevit(
    useShallow(({ plan, levels, views, openViews, activeViewId }) => ({
      plan,
      levels,
      views,
      openViews,
      activeViewId,
    })),
  );
  const view = activeRevitView(state);
  const levels = modelLevels(state);
  const story = storyOf(state.plan, view?.story) ?? state.plan?.stories[0];
  const levelId = story?.revitId;
  const viewId = revitRecordOfView(state, view)?.id ?? revitViewIdOf(state, view);
  const phase = useViewPhase(viewId);
  return {
    levels,
    phase,
    systems: systems ?? [],
    level:
      story && levelId !== undefined
        ? (levels.find(({ id }) => id === levelId) ?? {
            id: levelId,
            name: story.name,
            elevation: story.level,
          })
        : null,
    view:
      viewId === null
        ? null
        : { id: viewId, name: state.views.find(({ id }) => id === viewId)?.name || String(viewId) },
  };
}

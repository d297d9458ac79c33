import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { cn } from '../../../kit/cn';
import { Strip } from '../../kit/Strip';
import { useKeptInView } from '../../kit/useKeptInView';
import { isBuilt, ribbonContext } from '../commands/availability';
import { revitContextualTabs } from '../commands/ribbon/contextual';
import { revitRibbonTabs, runningRevitTool, runRevitRibbonCommand } from '../commands/table';
import { useRevit, useRevitEditor, useRevitStore } from '../editorContext';
import type { RibbonItem, RibbonTab } from '../editorTypes';
import { isDockShown, RevitLayoutStore, useRevitLayout } from '../uiPrefs';
import { QuickAccess } from './QuickAccess';
import { RevitRibbonPanel } from './RevitRibbonPanel';

export interface RevitRibbonBarProps {
  /** Whether space is limited. Groups in which no command has a function yet are then collapsed. */
  readonly isNarrow: boolean;
  /** Commands for the tab, shown at the end of the row. */
  readonly strip: ReactNode;
}

/** The ribbon with its tabs and commands. */
export function RevitRibbonBar({ isNarrow, strip }: RevitRibbonBarProps) {
  const store = useRevitStore();
  const tabs = useShownTabs();
  const wanted = useRevit((state) => state.ribbonTab);
  const isCollapsed = useRevitLayout((layout) => layout.ribbonCollapsed);
  const { setRibbonCollapsed } = RevitLayoutStore.getState();
  const active = tabs.find(({ id }) => id === wanted) ?? tabs[0];

  return (
    <div className="shrink-0 border-line border-b bg-surface">
      <div className="flex h-8 items-stretch">
        <QuickAccess />
        <Strip role="tablist" aria-label="Ribbon tabs" className="items-stretch">
          {tabs.map((tab) => (
            <RibbonTabButton
              key={tab.id}
              tab={tab}
              isActive={tab === active && !isCollapsed}
              onPress={() => {
                store.getState().setRibbonTab(tab.id);
                if (isCollapsed) setRibbonCollapsed(false);
              }}
            />
          ))}
        </Strip>
        {strip}
        <button
          type="button"
          aria-label={isCollapsed ? 'Show the ribbon panel' : 'Minimize the ribbon'}
          title={isCollapsed ? 'Show the ribbon panel' : 'Minimize the ribbon to tabs'}
          className="focus-inset flex w-7 shrink-0 items-center justify-center text-ink-3 hover:bg-hover hover:text-ink"
          onClick={() => setRibbonCollapsed(!isCollapsed)}
        >
          {isCollapsed ? <ChevronDown className="size-3.5" /> : <ChevronUp className="size-3.5" />}
        </button>
      </div>
      {active && !isCollapsed && <Panels tab={active} isNarrow={isNarrow} />}
    </div>
  );
}

/**
 * Returns the tabs that apply: a tool that creates elements adds its own tab, and a selection adds the Modify
 * tab.
 */
function useShownTabs(): readonly RibbonTab[] {
  const spec = useRevit(runningRevitTool);
  const isSketching = useRevit(({ sketch }) => sketch !== null);
  const hasSelection = useRevit(({ selected }) => selected.length > 0);
  return useMemo(() => {
    const always = revitRibbonTabs.filter(({ contextual }) => !contextual);
    if (spec?.creates) return [...always, revitContextualTabs(spec, isSketching)];
    return hasSelection ? revitRibbonTabs : always;
  }, [spec, isSketching, hasSelection]);
}

interface RibbonTabButtonProps {
  readonly tab: RibbonTab;
  readonly isActive: boolean;
  onPress(): void;
}

function RibbonTabButton({ tab, isActive, onPress }: RibbonTabButtonProps) {
  return (
    <button
      ref={useKeptInView<HTMLButtonElement>(isActive)}
      type="button"
      role="tab"
      aria-selected={isActive}
      className={cn(
        'focus-inset relative shrink-0 whitespace-nowrap px-2.5 text-ink-2 text-sm hover:text-ink',
        tab.contextual && 'text-accent-ink hover:text-accent-ink',
        isActive &&
          'font-medium text-ink after:absolute after:inset-x-2 after:bottom-0 after:h-0.5 after:bg-accent',
      )}
      onClick={onPress}
    >
      {tab.label}
    </button>
  );
}

function Panels({ tab, isNarrow }: { readonly tab: RibbonTab; readonly isNarrow: boolean }) {
  const editor = useRevitEditor();
  const context = useRevit(useShallow(ribbonContext));
  const pressed = usePressed();
  return (
    <div className="flex h-[92px] border-line border-t">
      {/* The key resets the scroll position for each tab. */}
      <Strip key={tab.label} role="tabpanel" aria-label={tab.label} className="items-stretch">
        {tab.groups.map((group) => (
          <RevitRibbonPanel
            key={group.label}
            group={group}
            folded={isNarrow && !group.items.some(isBuilt)}
            ctx={context}
            pressed={pressed}
            onRun={(item) => runRevitRibbonCommand(editor, item)}
          />
        ))}
      </Strip>
    </div>
  );
}

/** Returns a function that tells whether a command looks pressed. */
function usePressed(): (item: RibbonItem) => boolean {
  const editor = useRevitEditor();
  const running = useRevit(({ toolUi }) => toolUi);
  // `isOn` reads these values from the store, so the ribbon must render again when they change.
  useRevit(({ placement }) => placement);
  useRevit(({ sketch }) => sketch);
  useRevit(({ areaSelect }) => areaSelect);
  useRevitLayout(isDockShown);
  return ({ id, isOn }) => isOn?.(editor) ?? id === running?.ribbonId;
}

import { Settings2 } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import { cn } from '../../../kit/cn';
import { Hint } from '../../../kit/controls/Tooltip';
import { moveBetweenTabs } from '../../../kit/controls/tabKeys';
import { showWhole } from '../../../kit/showWhole';
import { PanelBoundary } from '../../kit/PanelBoundary';
import { PaletteSplitter, usePaletteDrag } from '../../kit/palettes';
import { type RhinoPanelSpec, rhinoPanels } from '../panels/table';
import { RhinoIconButton } from './kit/frame';
import { useRhinoMenu } from './kit/RhinoContextMenu';
import { writeStoredJson } from './kit/values';
import { RhinoHandOffPanel } from './RhinoHandOffPanel';
import { RhinoPanelChooser } from './RhinoPanelChooser';
import { SidebarContext } from './sidebarContext';
import {
  clampWidth,
  defaultTabs,
  type SidebarTabs,
  storedTabs,
  storedWidth,
  TABS_KEY,
  toggled,
  WIDTH_KEY,
  withPanel,
} from './sidebarTabs';

/**
 * Shows Rhino's panels beside the views. In a narrow tab, a panel covers the views and opens only on request.
 */
export function RhinoSidebar() {
  const [{ tabs, active }, setTabs] = useState(storedTabs);
  const [isUnfolded, setUnfolded] = useState(false);
  const [isChoosing, setChoosing] = useState(false);
  const [menu, openMenu] = useRhinoMenu();
  const { width, splitter } = useSidebarWidth();
  const panel = rhinoPanels.get(active ?? '');

  const change = useMemo(
    () => (next: (current: SidebarTabs) => SidebarTabs) =>
      setTabs((current) => {
        const changed = next(current);
        if (changed.tabs !== current.tabs) writeStoredJson(TABS_KEY, changed.tabs);
        return changed;
      }),
    [],
  );
  const sidebar = useMemo(
    () => ({ openPanel: (id: string) => change((current) => withPanel(current, id)) }),
    [change],
  );

  function show(id: string): void {
    setUnfolded(id !== active || !isUnfolded);
    sidebar.openPanel(id);
  }

  function choosePanels(): void {
    setChoosing(true);
    setUnfolded(true);
  }

  function openOptions(button: Element): void {
    const { right, bottom } = button.getBoundingClientRect();
    openMenu({ x: right - 176, y: bottom + 2 }, [
      { label: 'Show Panels…', onClick: choosePanels },
      '-',
      { label: 'Reset Panels', onClick: () => change(defaultTabs) },
    ]);
  }

  return (
    <SidebarContext value={sidebar}>
      <section aria-label="Panels of Rhino" className="relative flex min-h-0 shrink-0 border-l bg-surface">
        <div
          className={cn(
            'relative flex min-h-0 flex-col',
            '@max-[720px]/rhino:absolute @max-[720px]/rhino:inset-y-0 @max-[720px]/rhino:right-7 @max-[720px]/rhino:z-30',
            '@max-[720px]/rhino:max-w-[calc(100cqw-60px)] @max-[720px]/rhino:border-x @max-[720px]/rhino:bg-surface @max-[720px]/rhino:shadow-lg',
            !isUnfolded && '@max-[720px]/rhino:hidden',
          )}
          style={{ width: width - STRIP }}
        >
          {splitter}
          {panel ? (
            <PanelBoundary key={panel.id} panel={panel.label}>
              <RhinoPanelHost panel={panel} />
            </PanelBoundary>
          ) : (
            <p className="p-2 text-ink-3 text-sm">No panels. Use the gear to show one.</p>
          )}
          {isChoosing && (
            <RhinoPanelChooser
              tabs={tabs}
              onToggle={(id) => change((current) => toggled(current, id))}
              onClose={() => setChoosing(false)}
            />
          )}
        </div>
        <div className="flex w-7 shrink-0 flex-col items-center gap-0.5 border-l py-1">
          <RhinoIconButton
            title="Sidebar options"
            onClick={({ currentTarget }) => openOptions(currentTarget)}
          >
            <Settings2 aria-hidden="true" />
          </RhinoIconButton>
          <div
            role="tablist"
            aria-label="Panels"
            className="flex min-h-0 flex-col gap-0.5 overflow-y-auto [scrollbar-width:none]"
          >
            {tabs.map((id) => {
              const spec = rhinoPanels.get(id);
              if (!spec) return null;
              const Icon = spec.icon;
              return (
                <Hint key={id} content={spec.label} side="left">
                  <button
                    ref={id === active ? showWhole : undefined}
                    type="button"
                    role="tab"
                    aria-label={spec.label}
                    aria-selected={id === active}
                    className={cn(
                      'focus-inset flex size-6 shrink-0 items-center justify-center rounded-sm text-ink-2 hover:bg-hover hover:text-ink',
                      id === active && 'bg-pressed text-ink',
                    )}
                    onClick={() => show(id)}
                    onKeyDown={moveBetweenTabs}
                  >
                    <Icon aria-hidden="true" className="size-4" />
                  </button>
                </Hint>
              );
            })}
          </div>
        </div>
        {menu}
      </section>
    </SidebarContext>
  );
}

const STRIP = 28;

function RhinoPanelHost({ panel }: { readonly panel: RhinoPanelSpec }) {
  if (!panel.body) return <RhinoHandOffPanel title={panel.label} {...panel.rhino} />;
  const Body = panel.body;
  return <Body />;
}

function useSidebarWidth() {
  const [width, setWidth] = useState(storedWidth);
  const shown = useRef(width);
  const start = useRef(width);
  const resize = (next: number) => {
    shown.current = clampWidth(next);
    setWidth(shown.current);
  };
  const keep = () => {
    start.current = shown.current;
    writeStoredJson(WIDTH_KEY, shown.current);
  };
  const splitter = (
    <PaletteSplitter
      label="Resize the sidebar"
      size={width}
      className="absolute! inset-y-0 left-0"
      onPointerDown={usePaletteDrag((dx) => resize(start.current - dx), keep)}
      onStep={(by) => {
        resize(shown.current - by);
        keep();
      }}
    />
  );
  return { width, splitter };
}

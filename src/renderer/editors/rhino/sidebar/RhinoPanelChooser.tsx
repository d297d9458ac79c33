import { rhinoPanels } from '../panels/table';
import { RhinoButton } from './kit/frame';

export interface RhinoPanelChooserProps {
  readonly tabs: readonly string[];
  onToggle(id: string): void;
  onClose(): void;
}

/** Lets the user choose which panels have a tab. */
export const RhinoPanelChooser = ({ tabs, onToggle, onClose }: RhinoPanelChooserProps) => (
  <div
    role="dialog"
    aria-label="Panels"
    className="absolute top-1 right-1 z-20 flex max-h-[70%] w-55 max-w-[calc(100%-8px)] flex-col rounded-md border bg-raised shadow-md"
  >
    <div className="flex items-center justify-between border-b px-2 py-1 font-semibold text-sm">
      Panels
      <RhinoButton onClick={onClose}>Done</RhinoButton>
    </div>
    <div className="min-h-0 overflow-y-auto py-1">
      {[...rhinoPanels.values()].map(({ id, label, icon: Icon }) => (
        <label key={id} className="flex min-h-6 items-center gap-2 px-2 text-sm hover:bg-hover">
          <input
            type="checkbox"
            className="size-3.5 accent-accent"
            checked={tabs.includes(id)}
            onChange={() => onToggle(id)}
          />
          <Icon aria-hidden="true" className="size-3.5 text-ink-2" />
          <span className="truncate">{label}</span>
        </label>
      ))}
    </div>
  </div>
);

import { Toolbar } from 'radix-ui';
import { cn } from '../../../kit/cn';
import { Hint } from '../../../kit/controls/Tooltip';
import { useWidth } from '../../kit/palettes';
import { DisclosureIcon } from '../chrome/icons/controls';
import { commandContext, commandState } from '../commands/availability';
import { runCommand } from '../commands/table';
import { selectionTools, toolboxGroups } from '../commands/toolbox';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { ArchicadEditorState, EditorCommand } from '../editorTypes';
import { toolForCommand } from '../tools/table';
import { ArchicadUiPrefs, useArchicadUiPrefs } from '../uiPrefs';
import { toolboxGrid } from './paletteSizes';

/**
 * Returns the command id of the active tool. While the user measures or draws guide lines, the selection tool
 * stays marked.
 */
function activeTool({ drawTool, tool }: ArchicadEditorState): string {
  return `tool.${drawTool === null || drawTool === 'measure' || drawTool === 'guide' ? tool : drawTool}`;
}

export function ToolboxPalette() {
  const [ref, measured] = useWidth();
  const preferred = useArchicadUiPrefs((prefs) => prefs.toolboxW);
  const folded = useArchicadUiPrefs((prefs) => prefs.folded);
  const width = measured || preferred;
  const lastOpen = toolboxGroups.findLast(({ id }) => !folded[id]);
  const isNarrow = isSlimToolbox(width);
  return (
    <Toolbar.Root
      ref={ref}
      orientation="vertical"
      aria-label="Toolbox"
      className="flex min-h-0 flex-1 flex-col bg-(--ac-tool-area)"
    >
      <span aria-hidden="true" className="flex h-1.5 shrink-0 items-center justify-center">
        <span
          className="h-0.5 rounded-full bg-(--ac-grab)"
          style={{ width: Math.min(71, Math.round(width * 0.385)) }}
        />
      </span>
      <Tools tools={selectionTools} width={width} />
      <div
        className={cn(
          'ac-toolbox-scroll mt-0.5 flex min-h-0 flex-1 flex-col overflow-y-auto',
          isNarrow && 'ac-slim',
        )}
      >
        {toolboxGroups.map((group) => (
          <Group
            key={group.id}
            group={group}
            width={width}
            isOpen={!folded[group.id]}
            mayShrink={group === lastOpen && !isNarrow}
          />
        ))}
      </div>
    </Toolbar.Root>
  );
}

/** Whether the Toolbox is so narrow that it only has space for one column of icons. */
function isSlimToolbox(width: number): boolean {
  const { named, columns } = toolboxGrid(width);
  return !named && columns === 1;
}

interface GroupProps {
  readonly group: (typeof toolboxGroups)[number];
  readonly width: number;
  readonly isOpen: boolean;
  /** Whether the group scrolls on its own before the whole palette does. */
  readonly mayShrink: boolean;
}

function Group({ group: { id, label, tools }, width, isOpen, mayShrink }: GroupProps) {
  const isNarrow = isSlimToolbox(width);
  return (
    <div className={cn('flex flex-col', mayShrink ? 'min-h-[77px]' : 'shrink-0')}>
      <Toolbar.Button
        aria-expanded={isOpen}
        aria-label={label}
        title={isNarrow ? label : undefined}
        className={cn(
          'focus-inset flex shrink-0 items-center gap-1 border-(--ac-separator) border-y bg-(--ac-band) px-1.5 text-(--ac-text-2) text-xs hover:text-(--ac-text)',
          isNarrow ? 'h-3 justify-center' : 'h-[21px]',
        )}
        onClick={() => ArchicadUiPrefs.getState().toggleFolded(id)}
      >
        <DisclosureIcon className={cn('shrink-0 transition-transform', isOpen && 'rotate-90')} />
        {!isNarrow && <span className="truncate">{label}</span>}
      </Toolbar.Button>
      {isOpen && (
        <div className={cn('py-0.5', mayShrink && 'ac-toolbox-scroll min-h-0 overflow-y-auto')}>
          <Tools tools={tools} width={width} />
        </div>
      )}
    </div>
  );
}

function Tools({ tools, width }: { readonly tools: readonly EditorCommand[]; readonly width: number }) {
  const active = useArchicadSelector(activeTool);
  const { named, columns } = toolboxGrid(width);
  return (
    <div className={cn('grid shrink-0 auto-rows-[28px] px-[3px]', columns === 2 && 'grid-cols-2')}>
      {tools.map((tool) => (
        <ToolboxButton key={tool.id} tool={tool} active={tool.id === active} named={named} />
      ))}
    </div>
  );
}

interface ToolboxButtonProps {
  readonly tool: EditorCommand;
  readonly active: boolean;
  readonly named: boolean;
}

function ToolboxButton({ tool, active, named }: ToolboxButtonProps) {
  const editor = useArchicad();
  const isSelectionTool = selectionTools.some(({ id }) => id === tool.id);
  const refused = useArchicadSelector(
    (state) => !isSelectionTool && commandState(tool, commandContext(state)).disabled,
  );
  const title = useArchicadSelector((state) =>
    isSelectionTool ? tool.label : commandState(tool, commandContext(state)).title,
  );
  const { icon: Icon, id, label } = tool;
  return (
    <Hint content={title} side="right">
      {/* Only `aria-disabled`, because a disabled button would not show the hint with the reason. */}
      <Toolbar.Button
        aria-label={label}
        aria-pressed={active}
        aria-disabled={refused}
        className={cn(
          'focus-inset flex min-w-0 items-center gap-1 rounded-[5px] text-(--ac-text) text-sm',
          named ? 'px-0.5' : 'justify-center',
          !refused && 'hover:bg-(--ac-hover) active:bg-(--ac-selected)',
          active && 'bg-(--ac-selected) hover:bg-(--ac-selected)',
        )}
        onClick={() => refused || runCommand(editor, tool)}
        onDoubleClick={() => {
          const drawn = toolForCommand(id);
          if (drawn?.draws?.kind)
            editor.store.getState().openDialog({ id: 'toolSettings', tool: drawn.tool });
        }}
      >
        {Icon && <Icon className={cn('shrink-0 text-(--ac-icon)', refused && 'opacity-50')} />}
        {named && (
          <span className={cn('line-clamp-2 text-left text-xs leading-[12px]', refused && 'opacity-50')}>
            {label}
          </span>
        )}
      </Toolbar.Button>
    </Hint>
  );
}

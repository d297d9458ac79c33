import { ArrowToolIcon, MarqueeToolIcon } from '../chrome/icons/tools';
import type { ArchicadEditor, EditorCommand } from '../editorTypes';
import { TOOLBOX, type ToolboxGroup } from '../tools/table';
import { commandList } from './kit';

const selects =
  (tool: 'arrow' | 'marquee') =>
  ({ store, tools }: ArchicadEditor) => {
    tools.finish();
    store.getState().setSelectionTool(tool);
  };

export const selectionTools = commandList([
  { id: 'tool.arrow', label: 'Arrow', icon: ArrowToolIcon, run: selects('arrow') },
  { id: 'tool.marquee', label: 'Marquee', icon: MarqueeToolIcon, run: selects('marquee') },
]);

/** Creates the command of a drawing tool from the tool's record. */
export const drawingCommand = ({
  ribbonId,
  label,
  draws: { icon, keys } = {},
}: ToolboxGroup['tools'][number]): EditorCommand => ({
  id: ribbonId,
  label,
  ...(icon && { icon }),
  write: true,
  draws: true,
  ...(keys && { keys }),
});

export const toolboxGroups = TOOLBOX.map(({ tools, ...group }) => ({
  ...group,
  tools: tools.map(drawingCommand),
}));

export const toolsOf = (...groups: readonly ToolboxGroup['id'][]): readonly EditorCommand[] =>
  toolboxGroups.filter(({ id }) => groups.includes(id)).flatMap(({ tools }) => tools);

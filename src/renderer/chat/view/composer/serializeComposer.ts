import { mentionOf } from '../../client/session/composer/movedFiles';

/** The properties of a DOM node from which the text of a message is read. */
export interface RegionNode {
  readonly nodeName: string;
  readonly nodeValue: string | null;
  readonly childNodes: ArrayLike<RegionNode>;
  /** Data attributes, which only elements have. They say what a chip stands for. */
  readonly dataset?: Readonly<Record<string, string | undefined>>;
}

export const TOOL_IDS = ['web_search', 'computer_use', 'image_generation'] as const;
export type ToolId = (typeof TOOL_IDS)[number];

export interface RegionContent {
  /** The text of the message, with files as their paths and commands as slash words. */
  readonly text: string;
  readonly filePaths: readonly string[];
  /** Ids of the commands in the text, without duplicates. */
  readonly commands: readonly string[];
  readonly tools: Readonly<Record<ToolId, boolean>>;
}

const BLOCKS: ReadonlySet<string> = new Set(['DIV', 'P']);

/** Returns the text of the editable region, as it is stored and sent. */
export function serializeComposer(region: RegionNode): string {
  const children = Array.from(region.childNodes);
  // The browser adds a line break at the end of a region for the caret.
  if (children.at(-1)?.nodeName === 'BR') children.pop();
  return children.reduce((text, node) => text + textOf(node, text), '');
}

function textOf(node: RegionNode, before: string): string {
  if (node.nodeName === '#text') return (node.nodeValue ?? '').replaceAll('\u00a0', ' ');
  if (node.nodeName === 'BR') return '\n';
  const { tool, command, filePath } = node.dataset ?? {};
  if (tool) return '';
  if (command) return `/${command}`;
  if (filePath) return mentionOf(filePath);
  const breaks = BLOCKS.has(node.nodeName) && before !== '' && !before.endsWith('\n');
  return Array.from(node.childNodes).reduce(
    (text, child) => text + textOf(child, before + text),
    breaks ? '\n' : '',
  );
}

function chipsOf(node: RegionNode): readonly NonNullable<RegionNode['dataset']>[] {
  const { dataset } = node;
  if (dataset?.tool || dataset?.command || dataset?.filePath) return [dataset];
  return Array.from(node.childNodes).flatMap(chipsOf);
}

export function readRegion(region: RegionNode): RegionContent {
  const chips = chipsOf(region);
  const has = (tool: ToolId) => chips.some((chip) => chip.tool === tool);
  return {
    text: serializeComposer(region),
    filePaths: chips.flatMap((chip) => chip.filePath || []),
    commands: [...new Set(chips.flatMap((chip) => chip.command || []))],
    tools: {
      web_search: has('web_search'),
      computer_use: has('computer_use'),
      image_generation: has('image_generation'),
    },
  };
}

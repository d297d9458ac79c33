import type { CommandCatalog } from '../../../../shared/protocol/rest';

const ITEMS = [
  {
    id: 'web_search',
    title: 'Web search',
    description: 'The agent must search the web',
    icon: 'Globe',
  },
  {
    id: 'computer_use',
    title: 'Computer use',
    description: 'The agent must use this computer',
    icon: 'MousePointerClick',
  },
  {
    id: 'image_generation',
    title: 'Image generation',
    description: 'The agent must generate an image',
    icon: 'Image',
  },
] as const;

export const TOOLS_CATEGORY = { id: 'tools', title: 'Tools', items: ITEMS } as const;

/**
 * Returns everything that a slash can insert: the commands, followed by the tools that the agent can be told
 * to use.
 */
export function withTools(catalog: CommandCatalog | null): CommandCatalog {
  return { categories: [...(catalog?.categories ?? []), TOOLS_CATEGORY] };
}

import type { RevitEditsController } from '../editorTypes';
import type { OptionLists } from './toolOption';

/** Functions that load lists for the options of a tool from the document. */

export async function lineStyleList(edits: RevitEditsController): Promise<OptionLists> {
  const found = await edits.lookup('line_styles').catch(() => []);
  return { lineStyles: found.length > 0 ? found.map(({ name }) => name) : null };
}

export const systemList =
  (category: 'duct' | 'pipe') =>
  async (edits: RevitEditsController): Promise<OptionLists> => ({
    systems: await edits.lookup('systems', category).catch(() => null),
  });

export const revisionList = async (edits: RevitEditsController): Promise<OptionLists> => ({
  revisions: await edits.revisions().catch(() => []),
});

import { useEffect, useState } from 'react';
import { useRevitEditor } from '../editorContext';
import type { RevitEditsController } from '../editorTypes';
import { preferredLineStyle } from './annotationOptions';
import type { OptionLists } from './toolOption';

const lineStyles = async (edits: RevitEditsController): Promise<OptionLists> => {
  const found = await edits.lookup('line_styles').catch(() => []);
  return { lineStyles: found.length > 0 ? found.map(({ name }) => name) : null };
};
const systems =
  (category: string) =>
  async (edits: RevitEditsController): Promise<OptionLists> => ({
    systems: await edits.lookup('systems', category).catch(() => null),
  });

const READERS: Readonly<Record<string, (edits: RevitEditsController) => Promise<OptionLists>>> = {
  cloud: async (edits) => ({ revisions: await edits.revisions().catch(() => []) }),
  detailLine: lineStyles,
  region: lineStyles,
  duct: systems('duct'),
  pipe: systems('pipe'),
};

const NOTHING: OptionLists = {};

/** What the options of a tool offer of the document. */
export function useOptionLists(tool: string | undefined): OptionLists {
  const { store, edits } = useRevitEditor();
  const [read, setRead] = useState<{ readonly tool: string; readonly lists: OptionLists } | null>(null);
  useEffect(() => {
    const reader = tool === undefined ? undefined : READERS[tool];
    if (!tool || !reader) return;
    let isCurrent = true;
    void reader(edits).then((lists) => {
      if (!isCurrent) return;
      setRead({ tool, lists });
      const names = lists.lineStyles;
      if (!names) return;
      store.getState().updatePlacement(({ values }) => {
        const isKnown = names.includes(String(values.lineStyle));
        return isKnown ? {} : { values: { ...values, lineStyle: preferredLineStyle(names) } };
      });
    });
    return () => {
      isCurrent = false;
    };
  }, [store, edits, tool]);
  return read && read.tool === tool ? read.lists : NOTHING;
}

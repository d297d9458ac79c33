import { useEffect, useState } from 'react';
import { useRevit, useRevitEditor } from '../editorContext';
import type { RevitToolSpec } from '../editorTypes';
import { lineStyleAmong } from './annotationOptions';
import type { OptionLists } from './toolOption';

const NOTHING: OptionLists = {};

/** Loads the lists that the options of a tool need from the document. */
export function useOptionLists(spec: RevitToolSpec | null): OptionLists {
  const { store, edits } = useRevitEditor();
  const version = useRevit((state) => state.listsVersion);
  const [read, setRead] = useState<{ readonly spec: RevitToolSpec; readonly lists: OptionLists } | null>(
    null,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version means that the lists may have changed.
  useEffect(() => {
    if (!spec?.settings?.lists) return;
    let isCurrent = true;
    void spec.settings.lists(edits).then((lists) => {
      if (!isCurrent) return;
      setRead({ spec, lists });
      const names = lists.lineStyles;
      if (!names) return;
      store.getState().updatePlacement(({ values }) => {
        const lineStyle = lineStyleAmong(names, String(values.lineStyle));
        return lineStyle === values.lineStyle ? {} : { values: { ...values, lineStyle } };
      });
    });
    return () => {
      isCurrent = false;
    };
  }, [store, edits, spec, version]);
  return read && read.spec === spec ? read.lists : NOTHING;
}

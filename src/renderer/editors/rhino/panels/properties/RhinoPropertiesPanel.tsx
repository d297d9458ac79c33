import { useState } from 'react';
import { cn } from '../../../../kit/cn';
import { Hint } from '../../../../kit/controls/Tooltip';
import { moveBetweenTabs } from '../../../../kit/controls/tabKeys';
import { RhinoPanelBody, RhinoPanelHint, RhinoPanelTitle } from '../../sidebar/kit/frame';
import { OpenInRhino } from '../../sidebar/RhinoHandOffPanel';
import { type RhinoPropertiesPage, rhinoPropertiesPagesFor } from './pages';
import { useDetailsReads, useSelectedObjects } from './useRhinoSelection';

/** Shows the properties of the selected objects, or of the active view if nothing is selected. */
export function RhinoPropertiesPanel() {
  const records = useSelectedObjects();
  useDetailsReads(records);
  const [chosen, choose] = useState<{ readonly objects?: string; readonly view?: string }>({});
  const context = records.length > 0 ? 'objects' : 'view';
  const pages = rhinoPropertiesPagesFor(records);
  const page = pages.find(({ id }) => id === chosen[context]) ?? pages[0];
  if (!page) return null;
  return (
    <>
      <RhinoPanelTitle>Properties: {page.title}</RhinoPanelTitle>
      <div
        role="tablist"
        aria-label="Properties pages"
        className="flex shrink-0 flex-wrap gap-px border-b px-1 pb-1"
      >
        {pages.map(({ id, title, icon: Icon }) => (
          <Hint key={id} content={title} side="bottom">
            <button
              type="button"
              role="tab"
              aria-label={title}
              aria-selected={id === page.id}
              className={cn(
                'flex size-6 items-center justify-center rounded-sm text-ink-2 hover:bg-hover hover:text-ink',
                id === page.id && 'bg-pressed text-ink',
              )}
              onClick={() => choose((current) => ({ ...current, [context]: id }))}
              onKeyDown={moveBetweenTabs}
            >
              <Icon aria-hidden="true" className="size-3.5" />
            </button>
          </Hint>
        ))}
      </div>
      <RhinoPanelBody key={page.id}>
        <PageBody page={page} />
      </RhinoPanelBody>
    </>
  );
}

function PageBody({ page }: { readonly page: RhinoPropertiesPage }) {
  if (!page.body) {
    return (
      <>
        <RhinoPanelHint>{page.reason}</RhinoPanelHint>
        <OpenInRhino target={{ panel: 'properties' }} />
      </>
    );
  }
  const Body = page.body;
  return <Body />;
}

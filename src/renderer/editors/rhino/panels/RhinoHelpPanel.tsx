import { ExternalLink } from 'lucide-react';
import { useEffect, useState } from 'react';
import { openExternal } from '../../../app/files/openExternal';
import { useRhinoState } from '../editorContext';
import { RhinoTriCheckbox } from '../sidebar/kit/fields';
import { RhinoIconButton, RhinoPanelHint, RhinoPanelTitle } from '../sidebar/kit/frame';
import { PanelSearch } from '../sidebar/kit/PanelSearch';
import { helpAddress, searchCommands } from './help';

export function RhinoHelpPanel() {
  const commands = useRhinoState(({ catalog }) => catalog?.commands);
  const running = useRhinoState(({ runner, command }) => runner.name ?? command?.name ?? null);
  const [query, setQuery] = useState('');
  const [isDynamic, setDynamic] = useState(true);
  const [shown, setShown] = useState<string | null>(null);
  // Runs only when a command starts, because the user may look up another command meanwhile.
  useEffect(() => {
    if (isDynamic && running !== null) setShown(running);
  }, [isDynamic, running]);

  const results = searchCommands(commands ?? [], query);
  const address = helpAddress(import.meta.env.VITE_RHINO_HELP_URL, shown);
  function show(name: string): void {
    if (name !== '') setShown(name);
    setQuery('');
  }

  return (
    <>
      <RhinoPanelTitle>Help</RhinoPanelTitle>
      <PanelSearch
        placeholder="Command search"
        value={query}
        onChange={setQuery}
        onEnter={() => show(results[0] ?? query.trim())}
      />
      <div className="flex items-center justify-between gap-1 border-b px-2 pb-1">
        <RhinoTriCheckbox
          label="Dynamic Help (update when a command runs)"
          checked={isDynamic}
          onChange={setDynamic}
        />
        <RhinoIconButton
          title="Open in the browser"
          disabled={address === null}
          onClick={() => address !== null && openExternal(address)}
        >
          <ExternalLink aria-hidden="true" />
        </RhinoIconButton>
      </div>
      {results.length > 0 ? (
        <ul className="min-h-0 flex-1 overflow-y-auto py-1">
          {results.map((name) => (
            <li key={name}>
              <button
                type="button"
                className="focus-inset h-5.5 w-full truncate px-2 text-left text-sm hover:bg-hover"
                onClick={() => show(name)}
              >
                {name}
              </button>
            </li>
          ))}
        </ul>
      ) : address === null ? (
        <RhinoPanelHint>
          This copy of Dolva was built without the address of Rhino’s online help.
        </RhinoPanelHint>
      ) : (
        <iframe
          key={address}
          title="Rhino help"
          src={address}
          sandbox="allow-same-origin allow-scripts"
          referrerPolicy="no-referrer"
          className="min-h-0 w-full flex-1 bg-white"
        />
      )}
    </>
  );
}

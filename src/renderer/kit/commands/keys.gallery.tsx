import { useRef, useState } from 'react';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../menus/Menu';
import type { Command } from './command';
import { keysOf, usePageCommands, useTabKeys } from './keys';

interface Owner {
  take(by: string): void;
}

const keys = ['W', 'Enter', 'Mod+W'] as const;
const OF_DOCUMENT: readonly Command<Owner>[] = [
  { id: 'wall', label: 'Wall', keys: [...keys, 'Tab'], run: ({ take }) => take('document') },
];
const OF_PAGE: readonly Command<Owner>[] = [
  { id: 'write', label: 'Write', keys: [...keys, 'Mod+Alt+W'], run: ({ take }) => take('page') },
];

/** Shows which listener handles a key, depending on the focus. */
function Order() {
  const [taker, take] = useState('nobody yet');
  usePageCommands(OF_PAGE, { take });
  return (
    <div className="flex flex-col items-start gap-3">
      <div data-pane="document" className="flex items-center gap-3">
        <Document name="Plan" take={take} />
        <button type="button" onClick={() => take('button')}>
          Tab of Plan
        </button>
        <select aria-label="Level">
          <option>Ground floor</option>
          <option>Roof</option>
          <option>Window sill</option>
        </select>
        <div role="tree">
          <div role="treeitem" tabIndex={0} aria-label="View">
            View
          </div>
        </div>
      </div>
      <div inert className="opacity-40">
        <Document name="Behind" take={() => take('a document behind')} />
      </div>
      <div data-pane="explorer">Explorer</div>
      <input aria-label="Message" placeholder="Message" className="border" />
      <DropdownMenu>
        <DropdownMenuTrigger>Menu</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem>Item</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <p role="status">
        {taker}
        <button type="button">Retry</button>
      </p>
      <button type="button" onClick={() => take('nobody yet')}>
        Again
      </button>
    </div>
  );
}

function Document({ name, take }: { readonly name: string } & Owner) {
  const root = useRef<HTMLDivElement>(null);
  useTabKeys(
    root,
    keysOf(OF_DOCUMENT, () => ({ take })),
  );
  return (
    <div ref={root} className="flex gap-2 border p-2">
      {name}
      <button type="button" onClick={() => take('button')}>
        {`Draw in ${name}`}
      </button>
      <input aria-label={`Width in ${name}`} placeholder="Width" className="border" />
    </div>
  );
}

export default { Order };

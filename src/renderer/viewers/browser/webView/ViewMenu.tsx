import { useStore } from 'zustand';
import type { MenuLine } from '../../../../shared/webViewWire';
import { ContextMenu } from '../../../kit/menus/ContextMenu';
import type { MenuEntry } from '../../../kit/menus/MenuEntries';
import type { ViewPartProps } from './viewPart';

/** Shows the context menu that the core has created for a click in the web page. */
export function ViewMenu({ client, onClose }: ViewPartProps) {
  const menu = useStore(client.state, (state) => state.menu);
  if (!menu) return null;
  const entryOf = (line: MenuLine, at: number): MenuEntry =>
    line
      ? {
          kind: 'item',
          label: line.label,
          disabled: !line.isEnabled,
          onSelect: () => client.post('chosen', at),
        }
      : { kind: 'separator' };
  const close = (isDone: boolean) => {
    client.state.setState({ menu: null });
    if (isDone) onClose();
  };
  return <ContextMenu {...client.pressedAt} entries={menu.map(entryOf)} onClose={close} />;
}

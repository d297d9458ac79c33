import { DropdownMenu } from 'radix-ui';
import type { PlanLayer } from '../../../../shared/cad/plan';
import { cn } from '../../../kit/cn';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { ClosedEyeIcon, EyeIcon, MoreIcon } from './icons/controls';
import { menuLook } from './menuLook';

/** Menu that hides layers in this tab only. Archicad's own layer settings don't change. */
export function LayerPopup({ layers }: { readonly layers: readonly PlanLayer[] }) {
  const { store } = useArchicad();
  const hidden = useArchicadSelector((state) => state.hiddenLayers);
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger
        title="Layers hidden in this tab only. This is Dolva's own: Archicad's layer settings do not change."
        className={cn(
          'focus-inset flex h-full shrink-0 items-center gap-1 rounded-sm px-1.5 hover:bg-(--ac-hover) data-[state=open]:bg-(--ac-open)',
          hidden.length === 0 && 'text-(--ac-text-3)',
        )}
      >
        <EyeIcon />
        <span className="max-w-[118px] truncate">
          {hidden.length === 0 ? 'All layers' : `${hidden.length} hidden here`}
        </span>
        <MoreIcon className="rotate-90" />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          side="top"
          align="end"
          sideOffset={4}
          collisionPadding={8}
          className={cn(
            menuLook.surface,
            'max-h-[min(386px,var(--radix-dropdown-menu-content-available-height))] min-w-[257px]',
          )}
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          <DropdownMenu.Label className={menuLook.note}>This tab only</DropdownMenu.Label>
          <DropdownMenu.Item className={menuLook.item} onSelect={store.getState().showAllLayers}>
            Show all layers
          </DropdownMenu.Item>
          <DropdownMenu.Separator className={menuLook.separator} />
          {layers.map((layer) => (
            <LayerItem key={layer.index} layer={layer} isHiddenHere={hidden.includes(layer.index)} />
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

interface LayerItemProps {
  readonly layer: PlanLayer;
  readonly isHiddenHere: boolean;
}

function LayerItem({ layer: { index, name, hidden }, isHiddenHere }: LayerItemProps) {
  const { store } = useArchicad();
  const isHidden = hidden || isHiddenHere;
  return (
    <DropdownMenu.Item
      role="menuitemcheckbox"
      aria-checked={!isHidden}
      disabled={hidden}
      {...(hidden && { title: 'Hidden in Archicad' })}
      className={menuLook.item}
      onSelect={(event) => {
        // Keeps the menu open, so that several layers can be switched in a row.
        event.preventDefault();
        store.getState().toggleLayer(index);
      }}
    >
      {isHidden ? <ClosedEyeIcon className="shrink-0 opacity-50" /> : <EyeIcon className="shrink-0" />}
      <span {...contentLanguage} className="truncate">
        {name}
      </span>
    </DropdownMenu.Item>
  );
}

import { DropdownMenu, Toolbar } from 'radix-ui';
import type { ComponentProps, ReactElement } from 'react';
import { cn } from '../../../kit/cn';
import { Hint } from '../../../kit/controls/Tooltip';
import { FittingRow } from '../../kit/FittingRow';
import { useCommand } from '../commands/useCommand';
import { ChevronDownIcon, OverflowIcon } from './icons/controls';
import { MenuEntryList } from './MenuEntryList';
import type { MenuEntry } from './menuEntries';
import { menuLook } from './menuLook';
import { menuOfToolbar, standardToolbar, type ToolbarItem } from './toolbarItems';

export function StandardToolbar() {
  return (
    <Toolbar.Root
      aria-label="Standard toolbar"
      className="flex h-9 shrink-0 items-center border-(--ac-separator) border-b pr-1 pl-0.5"
    >
      <FittingRow
        className="h-[30px]"
        more={(from) => (
          <ToolbarDropdown entries={menuOfToolbar(standardToolbar.slice(from))} title="More">
            <Toolbar.Button aria-label="More" className={cn(BUTTON, 'w-6')}>
              <OverflowIcon />
            </Toolbar.Button>
          </ToolbarDropdown>
        )}
      >
        {standardToolbar.map((item, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the items never change.
          <Item key={at} item={item} />
        ))}
      </FittingRow>
    </Toolbar.Root>
  );
}

function Item({ item }: { readonly item: ToolbarItem }) {
  switch (item.kind) {
    case 'grip':
      return (
        <span
          aria-hidden="true"
          className="flex h-[30px] shrink-0 items-center justify-end pr-[5px]"
          style={{ width: item.width }}
        >
          <span className="h-3.5 w-0.5 rounded-full bg-(--ac-grab)" />
        </span>
      );
    case 'separator':
      return (
        <span
          aria-hidden="true"
          className="flex h-[30px] shrink-0 items-center justify-center"
          style={{ width: item.width }}
        >
          <span className="h-[23px] w-px bg-(--ac-separator)" />
        </span>
      );
    case 'button':
      return <ToolbarButton {...item} />;
    case 'menu':
      return <ToolbarMenuButton {...item} />;
  }
}

const BUTTON = cn(
  'focus-inset flex h-[30px] shrink-0 items-center justify-center gap-1 rounded-[6px] font-medium text-(--ac-text) text-sm',
  'hover:bg-(--ac-hover) active:bg-(--ac-pressed) aria-expanded:bg-(--ac-open)',
);

/** Hides the labels in a narrow editor, so that more buttons fit. */
const NAMED = '@max-[820px]/editor:w-auto! @max-[820px]/editor:px-[5px]';

type ButtonItem = Extract<ToolbarItem, { kind: 'button' }>;

function ToolbarButton({ command, width, text = false, more }: ButtonItem) {
  const { label, title, disabled, isOn, run } = useCommand(command);
  const { icon: Icon } = command;
  return (
    <span className="flex shrink-0">
      <Hint content={title} side="bottom">
        {/* Only `aria-disabled`, because a disabled button would not show the hint with the reason. */}
        <Toolbar.Button
          aria-label={label}
          aria-disabled={disabled}
          aria-pressed={isOn}
          className={cn(
            BUTTON,
            text && NAMED,
            isOn && 'bg-(--ac-pressed)',
            disabled && 'text-(--ac-text-off) hover:bg-transparent active:bg-transparent',
            disabled && isOn && 'bg-(--ac-hover)',
          )}
          style={{ width }}
          onClick={run}
        >
          {Icon && <Icon className={cn('size-5 shrink-0 text-(--ac-icon)', disabled && 'opacity-50')} />}
          {text && <span className="truncate @max-[820px]/editor:hidden">{label}</span>}
        </Toolbar.Button>
      </Hint>
      {more && (
        <ToolbarDropdown entries={more} title={`${label} options`}>
          <Toolbar.Button aria-label={`${label} options`} className={cn(BUTTON, 'w-[17px]')}>
            <ChevronDownIcon />
          </Toolbar.Button>
        </ToolbarDropdown>
      )}
    </span>
  );
}

type MenuItem = Extract<ToolbarItem, { kind: 'menu' }>;

function ToolbarMenuButton({ label, icon: Icon, width, entries }: MenuItem) {
  return (
    <ToolbarDropdown entries={entries} title={label}>
      <Toolbar.Button aria-label={label} className={cn(BUTTON, Icon && NAMED)} style={{ width }}>
        {Icon && <Icon className="size-5 text-(--ac-icon)" />}
        <span className={cn(Icon && '@max-[820px]/editor:hidden')}>{label}</span>
        <ChevronDownIcon />
      </Toolbar.Button>
    </ToolbarDropdown>
  );
}

interface ToolbarDropdownProps {
  readonly entries: readonly MenuEntry[];
  readonly title: string;
  readonly children: ReactElement<ComponentProps<typeof Toolbar.Button>>;
}

function ToolbarDropdown({ entries, title, children }: ToolbarDropdownProps) {
  return (
    <DropdownMenu.Root modal={false}>
      <Hint content={title} side="bottom">
        <DropdownMenu.Trigger asChild>{children}</DropdownMenu.Trigger>
      </Hint>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align="start"
          alignOffset={-3}
          sideOffset={5}
          collisionPadding={8}
          className={cn(menuLook.surface, 'max-h-(--radix-dropdown-menu-content-available-height)')}
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          <MenuEntryList entries={entries} icons />
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

import { DropdownMenu, type Menubar } from 'radix-ui';
import type { ReactNode } from 'react';
import { cn } from '../../../kit/cn';
import { chordText } from '../../../kit/commands/command';
import { type OfferedCommand, useAnyOn, useCommand } from '../commands/useCommand';
import type { EditorCommand } from '../editorTypes';
import { CheckIcon, MoreIcon } from './icons/controls';
import type { MenuEntry } from './menuEntries';
import { menuLook } from './menuLook';

/** Components that the menu bar and the menus of buttons have in common. */
type MenuParts = Pick<
  typeof DropdownMenu | typeof Menubar,
  'Item' | 'Portal' | 'Separator' | 'Sub' | 'SubContent' | 'SubTrigger'
>;

/**
 * Commands that can be checked. Menus with one of them always reserve the check mark column, so that entries
 * don't shift.
 */
const SWITCHES = ['view.snapGuides', 'std.grids'];

export interface MenuEntryListProps {
  readonly entries: readonly MenuEntry[];
  /** Default: the components for a menu at a button. */
  readonly parts?: MenuParts;
  /** Whether entries show icons, as in the menus of the toolbar. */
  readonly icons?: boolean;
  /** Whether entries leave space for a check mark. By default, only if one of them can be checked. */
  readonly checks?: boolean;
}

export function MenuEntryList({ entries, parts = DropdownMenu, icons = false, checks }: MenuEntryListProps) {
  const commands = entries.flatMap((entry) => (entry.kind === 'command' ? [entry.command] : []));
  const isAnyOn = useAnyOn(commands);
  const hasChecks = checks ?? (isAnyOn || commands.some(({ id }) => SWITCHES.includes(id)));
  return entries.map((entry, at): ReactNode => {
    switch (entry.kind) {
      case 'command':
        return (
          <CommandItem
            key={entry.command.id}
            Item={parts.Item}
            command={entry.command}
            icons={icons}
            checks={hasChecks}
          />
        );
      case 'submenu':
        return (
          <Submenu key={entry.label} label={entry.label} parts={parts} icons={icons} checks={hasChecks}>
            <MenuEntryList entries={entry.entries} parts={parts} icons={icons} />
          </Submenu>
        );
      default:
        // biome-ignore lint/suspicious/noArrayIndexKey: separators have no other key.
        return <parts.Separator key={at} className={menuLook.separator} />;
    }
  });
}

interface SubmenuProps extends Pick<MenuEntryListProps, 'parts' | 'icons' | 'checks'> {
  readonly label: string;
  readonly children: ReactNode;
}

export function Submenu({ label, parts = DropdownMenu, icons, checks, children }: SubmenuProps) {
  return (
    <parts.Sub>
      <parts.SubTrigger className={cn(menuLook.item, checks && menuLook.checks)}>
        {icons && <span className="w-[17px] shrink-0" />}
        {label}
        <MoreIcon className="ml-auto" />
      </parts.SubTrigger>
      <parts.Portal>
        <parts.SubContent className={menuLook.surface} sideOffset={1} alignOffset={-6} collisionPadding={8}>
          {children}
        </parts.SubContent>
      </parts.Portal>
    </parts.Sub>
  );
}

interface CommandItemProps {
  readonly Item?: MenuParts['Item'];
  readonly command: EditorCommand;
  readonly icons: boolean;
  readonly checks?: boolean;
}

function CommandItem(props: CommandItemProps) {
  return <MenuItem {...props} state={useCommand(props.command)} />;
}

export interface MenuItemProps extends CommandItemProps {
  readonly state: OfferedCommand;
}

/** Menu entry for a command whose state is known. */
export function MenuItem({ Item = DropdownMenu.Item, command, icons, checks, state }: MenuItemProps) {
  const { label, title, disabled, isOn, run } = state;
  const { icon: Icon, keys: [chord] = [] } = command;
  return (
    <Item
      {...(isOn && { role: 'menuitemcheckbox', 'aria-checked': true })}
      title={title}
      disabled={disabled}
      className={cn(menuLook.item, checks && menuLook.checks)}
      onSelect={run}
    >
      {isOn && <CheckIcon className={menuLook.check} />}
      {icons && (
        <span className="flex size-[17px] shrink-0 items-center justify-center">
          {Icon && <Icon className="size-[17px]" />}
        </span>
      )}
      <span className="truncate">{label}</span>
      {chord && (
        <span aria-hidden="true" className={menuLook.shortcut}>
          {chordText(chord)}
        </span>
      )}
    </Item>
  );
}

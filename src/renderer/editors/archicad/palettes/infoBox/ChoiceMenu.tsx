import { DropdownMenu } from 'radix-ui';
import { cn } from '../../../../kit/cn';
import { CheckIcon } from '../../chrome/icons/controls';
import { menuLook } from '../../chrome/menuLook';

interface ChoiceMenuProps<Value extends string> {
  readonly choices: readonly { readonly value: Value; readonly label: string }[];
  readonly chosen: string;
  onPick(value: Value): void;
}

/** Menu of a button with several options, one of which is selected. */
export function ChoiceMenu<Value extends string>({ choices, chosen, onPick }: ChoiceMenuProps<Value>) {
  return (
    <DropdownMenu.Portal>
      <DropdownMenu.Content
        align="start"
        sideOffset={4}
        collisionPadding={8}
        className={cn(menuLook.surface, 'min-w-[150px]')}
        onCloseAutoFocus={(event) => event.preventDefault()}
      >
        {choices.map(({ value, label }) => (
          <DropdownMenu.Item
            key={value}
            role="menuitemradio"
            aria-checked={value === chosen}
            className={cn(menuLook.item, menuLook.checks)}
            onSelect={() => onPick(value)}
          >
            {value === chosen && <CheckIcon className={menuLook.check} />}
            {label}
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Portal>
  );
}

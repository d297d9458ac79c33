import { DropdownMenu } from 'radix-ui';
import type { ReactNode } from 'react';
import { cn } from '../../../../kit/cn';
import { CommandButton } from '../../chrome/CommandButton';
import { CheckIcon, ChevronDownIcon } from '../../chrome/icons/controls';
import type { EditorIcon } from '../../chrome/icons/drawIcon';
import { menuLook } from '../../chrome/menuLook';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { EditorCommand } from '../../editorTypes';
import { useWindowSetting } from './useWindowSetting';
import { applyWindowSetting, type WindowSetting } from './windowSettings';

const MENU = cn(
  menuLook.surface,
  'max-h-[min(386px,var(--radix-dropdown-menu-content-available-height))] min-w-[121px] max-w-[343px]',
);

export interface QuickOptionFieldProps {
  readonly setting: WindowSetting;
  readonly icon: EditorIcon;
  /** Reason why the setting can't be changed in this view or at all, or null. */
  readonly unavailable: string | null;
  /** Command of the icon. */
  readonly command?: EditorCommand;
  /** Text shown until Archicad has reported a value. */
  readonly fallback?: string;
  readonly isListed?: boolean;
}

export function QuickOptionField(props: QuickOptionFieldProps) {
  const { setting, icon: Icon, unavailable, command, fallback, isListed } = props;
  const { store } = useArchicad();
  const isLive = useArchicadSelector(({ live }) => live?.state === 'live');
  const isOpening = useArchicadSelector(({ live, plan }) => live === null && plan === null);
  const isOn = isLive && unavailable === null;
  const { known, hasFailed, applied, setApplied, readAgain } = useWindowSetting(setting, isOn);
  const { label, note } = setting;

  const current = known?.choices.find(({ value }) => value === known.current)?.label;
  const offText = unavailable === null ? (fallback ?? 'N/A') : 'N/A';
  const value = isOn ? (applied ?? current ?? fallback ?? '—') : offText;
  const title = isOn ? `${label}: ${value}` : (unavailable ?? `${label}: open the project in Archicad`);
  const isChosen = (choice: { readonly value: string; readonly label: string }) =>
    applied === null ? choice.value === known?.current : choice.label === applied;

  return (
    <QuickOptionFrame
      label={label}
      icon={
        isOn && command ? (
          <CommandButton command={command} className={cn(ICON, 'rounded-sm disabled:opacity-50')}>
            <Icon className="max-h-4" />
          </CommandButton>
        ) : (
          <FieldIcon icon={Icon} title={title} />
        )
      }
      value={value}
      title={title}
      disabled={!isOn}
      isWaiting={isOpening || (isOn && !known && !hasFailed)}
      isListed={isListed}
      onOpen={readAgain}
    >
      {hasFailed && <Line>Archicad did not answer.</Line>}
      {!known && !hasFailed && <Line>Reading Archicad…</Line>}
      {known?.choices.length === 0 && <Line>None in this project.</Line>}
      {known?.choices.map((choice) => (
        <DropdownMenu.Item
          key={choice.value}
          role="menuitemradio"
          aria-checked={isChosen(choice)}
          className={cn(menuLook.item, menuLook.checks)}
          onSelect={() => applyWindowSetting(store, setting, choice, () => setApplied(choice.label))}
        >
          {isChosen(choice) && <CheckIcon className={menuLook.check} />}
          <span className="truncate">{choice.label}</span>
        </DropdownMenu.Item>
      ))}
      {note && (
        <>
          <DropdownMenu.Separator className={menuLook.separator} />
          <p className={cn(menuLook.note, 'max-w-[278px]')}>{note}</p>
        </>
      )}
    </QuickOptionFrame>
  );
}

function Line({ children }: { readonly children: string }) {
  return (
    <DropdownMenu.Item disabled className={menuLook.item}>
      {children}
    </DropdownMenu.Item>
  );
}

const ICON = 'flex h-4 w-6 shrink-0 items-center justify-center text-(--ac-icon)';

function FieldIcon({ icon: Icon, title }: { readonly icon: EditorIcon; readonly title: string }) {
  return (
    <span title={title} className={ICON}>
      <Icon className="max-h-4" />
    </span>
  );
}

export interface QuickOptionFrameProps {
  readonly label: string;
  readonly icon: ReactNode;
  readonly value: string;
  readonly title: string;
  readonly disabled: boolean;
  /** Whether the value isn't known yet. The bar stays empty until then, because values change its layout. */
  readonly isWaiting?: boolean;
  /** Whether the option is a row of a list, with its name, instead of a field in the bar. */
  readonly isListed?: boolean | undefined;
  onOpen?(): void;
  /** Content of the menu, which opens above the field. */
  readonly children: ReactNode;
}

export function QuickOptionFrame({
  label,
  icon,
  value,
  title,
  disabled,
  isWaiting = false,
  isListed = false,
  onOpen,
  children,
}: QuickOptionFrameProps) {
  return (
    <div
      data-waiting={isWaiting || undefined}
      className={cn(
        'flex items-center',
        isListed
          ? 'h-7 gap-1.5'
          : 'h-[17px] min-w-[65px] max-w-[220px] flex-auto border-(--ac-separator) border-l',
      )}
    >
      {icon}
      {isListed && <span className="w-[124px] shrink-0 truncate text-(--ac-text-2)">{label}</span>}
      <DropdownMenu.Root modal={false} onOpenChange={(isOpen) => isOpen && onOpen?.()}>
        <DropdownMenu.Trigger
          aria-label={`${label}: ${value}`}
          title={title}
          disabled={disabled}
          className={cn(
            'focus-inset flex h-full min-w-0 flex-1 items-center gap-0.5 pr-1 text-(--ac-text) enabled:hover:bg-(--ac-hover)',
            'data-[state=open]:bg-(--ac-open) disabled:text-(--ac-text-off)',
            isListed && 'rounded-[5px] pl-1.5',
          )}
        >
          {/* In the bar, a short value such as the zoom always takes the same width. */}
          <span className={cn('flex-1 truncate', isListed ? 'min-w-0 text-left' : 'min-w-7 text-center')}>
            {value}
          </span>
          <ChevronDownIcon className="shrink-0" />
        </DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content
            side="top"
            align="start"
            sideOffset={1}
            alignOffset={-4}
            collisionPadding={8}
            className={MENU}
            onCloseAutoFocus={(event) => event.preventDefault()}
          >
            {children}
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu.Root>
    </div>
  );
}

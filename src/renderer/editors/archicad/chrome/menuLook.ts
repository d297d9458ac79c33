import './chrome.css';
import { cn } from '../../../kit/cn';

const ROW = cn(
  'relative flex h-6 w-full shrink-0 cursor-default items-center gap-2 rounded-[5px] px-2.5 text-left text-base outline-none',
  'data-disabled:text-(--ac-text-off) data-disabled:[&_svg]:opacity-40',
);

/** Shared classes for all menus of the editor. */
export const menuLook = {
  surface: cn(
    'pop ac-chrome z-140 min-w-[220px] overflow-y-auto overflow-x-hidden rounded-[11px] border border-(--ac-edge) p-[5px]',
    'bg-(--ac-popup) text-base shadow-md backdrop-blur-xl',
  ),
  item: cn(
    ROW,
    'ac-on-accent data-[state=open]:bg-(--ac-accent) data-[state=open]:text-white',
    'not-data-disabled:focus:bg-(--ac-accent) not-data-disabled:focus:text-white',
  ),
  /** Indents all rows of a menu in which a row is checked, so that their texts are aligned. */
  checks: 'pl-[25px]',
  check: 'absolute top-1/2 left-2 size-[11px] -translate-y-1/2',
  separator: 'mx-2.5 my-[5px] h-px shrink-0 bg-(--ac-edge)',
  shortcut: 'ml-auto shrink-0 pl-6 text-(--ac-text-3) text-sm in-data-disabled:text-inherit',
  note: 'px-2.5 py-1 text-(--ac-text-3) text-xs',
} as const;

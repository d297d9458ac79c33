import { circle, icon, plus } from './drawIcon';

export const CheckIcon = icon({ bold: 'M2.5 7l3 3l5-7' }, 13);
export const CloseIcon = icon({ heavy: 'M2.5 2.5l6 6M8.5 2.5l-6 6' }, 11);
export const ChevronDownIcon = icon({ chevron: 'M1.5 3l3 3l3-3' }, 9);
/** Marks something that opens below; rotated by 90° when it is open. */
export const DisclosureIcon = icon({ solid: 'M3 1.5l4 3l-4 3z' }, 9);
export const RefreshIcon = icon(
  {
    line: `M14.5 8.5a6 6 0 0 1-10.8 3.6M2.5 8.5a6 6 0 0 1 10.8-3.6M13.5 2v3h-3M3.5 15v-3h3`,
  },
  17,
);
export const PlusIcon = icon({ heavy: plus(7.5, 7.5, 4) }, 15);
export const MinusIcon = icon({ heavy: 'M3.5 7.5h8' }, 15);
export const StarIcon = icon(
  { line: 'M7.5 1.8l1.7 3.6 3.9.5-2.9 2.7.8 3.9-3.5-1.9-3.5 1.9.8-3.9-2.9-2.7 3.9-.5z' },
  15,
);

// Status line and its popups

export const EyeIcon = icon({ line: `M1.5 7.5q6-7.5 12 0q-6 7.5-12 0z${circle(7.5, 7.5, 1.9)}` }, 15);
export const ClosedEyeIcon = icon({ line: 'M1.5 6q6 6.5 12 0M3.3 8l-1.3 2M7.5 9.3v2.5M11.7 8l1.3 2' }, 15);
/** Opens a menu with the items that don't fit. */
export const OverflowIcon = icon({ heavy: 'M3 3l3.5 3.5l-3.5 3.5M7 3l3.5 3.5l-3.5 3.5' }, 13);
/** Marks an entry that opens to the right. */
export const MoreIcon = icon({ solid: 'M2.5 1.5l3.5 2.5l-3.5 2.5z' }, 8);
export const AgentIcon = icon({ line: 'M1.5 2.5h10v7h-5.5l-2.5 2v-2h-2z', dots: 'M4 6h0M6.5 6h0M9 6h0' }, 13);
export const WarningIcon = icon(
  { line: 'M6.5 .8l5.7 5.7-5.7 5.7-5.7-5.7z', heavy: 'M6.5 3.8v3', dots: 'M6.5 9h0' },
  13,
);
export const HistoryIcon = icon(
  { line: 'M2.2 3.5a5.2 5.2 0 1 1-.8 3.3M2.2 1v2.7h2.7M6.5 3.8v2.9l2 1.3' },
  13,
);
export const ChosenIcon = icon({ line: circle(7.5, 7.5, 6), heavy: 'M4.8 7.8l1.9 1.9 3.5-4.2' }, 15);

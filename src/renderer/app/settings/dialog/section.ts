import type { ComponentType } from 'react';

export interface SettingsSectionProps {
  /** False while the dialog closes; a section loads afresh each time it opens. */
  readonly open: boolean;
}

/** One entry of the settings dialog's list, and what it shows. */
export interface SettingsSection {
  readonly id: string;
  readonly label: string;
  /** A divider stands between sections of different groups. */
  readonly group: number;
  /** Words that the search finds besides the label. */
  readonly keywords: string;
  readonly icon: ComponentType<{ className?: string }>;
  readonly Content: ComponentType<SettingsSectionProps>;
}

/** The sections that a search leaves, gathered by group. */
export function findSections(
  sections: readonly SettingsSection[],
  search: string,
): readonly (readonly SettingsSection[])[] {
  const wanted = search.trim().toLowerCase();
  const groups = new Map<number, SettingsSection[]>();
  for (const section of sections) {
    if (!`${section.label} ${section.keywords}`.toLowerCase().includes(wanted)) continue;
    const group = groups.get(section.group);
    if (group) group.push(section);
    else groups.set(section.group, [section]);
  }
  return [...groups.values()];
}

import { type KeyboardEvent, type RefObject, useCallback, useEffect, useId, useRef, useState } from 'react';
import type { CommandCatalog } from '../../../../shared/protocol/rest';
import { isServiceLocal } from '../../../app/buildSettings';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import type { ComposerRegion } from '../composer/ComposerRegion';
import { makeCommandChip } from '../composer/chips';
import { findSlashQuery, type SlashQuery } from './findSlashQuery';
import {
  bestMatch,
  type CommandGroup,
  type CommandMatch,
  findCatalogCommand,
  matchCommands,
} from './matchCommands';
import { TOOLS_CATEGORY, withTools } from './tools';

export interface SlashMenu {
  readonly open: boolean;
  readonly groups: readonly CommandGroup[];
  readonly active: CommandMatch | undefined;
  readonly listId: string;
  optionId(commandId: string): string;
  setActive(commandId: string): void;
  pick(commandId: string): void;
  /** Reads the text at the caret again, after an edit. */
  refresh(): void;
  /** Handles a key. Returns whether the menu used it. */
  handleKey(event: KeyboardEvent): boolean;
}

export interface SlashMenuOptions {
  readonly region: RefObject<ComposerRegion | null>;
  readonly catalog: CommandCatalog | null;
  readonly disabled: boolean;
}

/** Offers the commands that match the slash command at the caret. */
export function useSlashMenu({ region, catalog, disabled }: SlashMenuOptions): SlashMenu {
  const id = useId();
  /** Null while no slash command is being typed. */
  const [query, setQuery] = useState<string | null>(null);
  /**
   * The option chosen with the arrow keys or the pointer, which only applies to the query it was chosen for.
   */
  const [chosen, setChosen] = useState<{ readonly query: string | null; readonly commandId?: string }>();
  const dismissed = useRef<Pick<SlashQuery, 'node' | 'start'> | null>(null);

  useEffect(() => {
    const { commands, loadCommands } = AppInfoStore.getState();
    if (!commands) void loadCommands();
  }, []);

  const refresh = useCallback(() => {
    const element = region.current?.element;
    const found = element && !disabled ? findSlashQuery(element) : null;
    const closed = dismissed.current;
    if (!found) dismissed.current = null;
    setQuery(found && !(closed?.node === found.node && closed.start === found.start) ? found.query : null);
  }, [region, disabled]);
  useEffect(() => {
    refresh();
    document.addEventListener('selectionchange', refresh);
    return () => document.removeEventListener('selectionchange', refresh);
  }, [refresh]);

  // The local agent has none of these tools.
  const all = isServiceLocal() ? (catalog ?? { categories: [] }) : withTools(catalog);
  const groups = query === null ? [] : matchCommands(all, query);
  const matches = groups.flatMap((group) => group.matches);
  const active =
    matches.find(({ command }) => query === chosen?.query && command.id === chosen.commandId) ??
    bestMatch(matches);

  const pick = (commandId: string) => {
    const place = region.current && findSlashQuery(region.current.element);
    const found = findCatalogCommand(all, commandId);
    if (!place || !found) return;
    const isTool = found.category === TOOLS_CATEGORY;
    region.current?.replaceByChip(place, makeCommandChip(found.command, isTool ? 'tool' : 'command'));
  };
  const setActive = (commandId?: string) => setChosen({ query, commandId });
  const move = (step: 1 | -1) => {
    const next = (active ? matches.indexOf(active) : 0) + step;
    setActive(matches.at(next % matches.length)?.command.id);
  };

  return {
    open: active !== undefined,
    groups,
    active,
    listId: `${id}-commands`,
    optionId: (commandId) => `${id}-cmd-${commandId}`,
    setActive,
    pick,
    refresh,
    handleKey(event) {
      if (!active || event.nativeEvent.isComposing) return false;
      if (event.key === 'ArrowDown') move(1);
      else if (event.key === 'ArrowUp') move(-1);
      else if ((event.key === 'Enter' && !event.shiftKey) || event.key === 'Tab') pick(active.command.id);
      else if (event.key === 'Escape') {
        dismissed.current = region.current && findSlashQuery(region.current.element);
        setQuery(null);
      } else return false;
      event.preventDefault();
      event.stopPropagation();
      return true;
    },
  };
}

import { compareText } from '../../../shared/compareText';
import type { ChatSummary, ProjectDetail, ProjectSummary } from '../../../shared/protocol/rest';

export type ById<Value> = Readonly<Record<string, Value>>;

/** Changes a chat in its list, and sorts the list by time with the latest first. */
export function changeChat(
  lists: ById<readonly ChatSummary[]>,
  chatId: string,
  change: (chat: ChatSummary) => ChatSummary,
): ById<readonly ChatSummary[]> {
  const projectId = projectOfChat(lists, chatId);
  if (projectId === null) return lists;
  const chats = (lists[projectId] ?? []).map((chat) => (chat.id === chatId ? change(chat) : chat));
  return { ...lists, [projectId]: chats.sort(latestFirst) };
}

export function projectOfChat(lists: ById<readonly ChatSummary[]>, chatId: string): string | null {
  return Object.keys(lists).find((id) => lists[id]?.some((chat) => chat.id === chatId)) ?? null;
}

export function changeProject(
  projects: readonly ProjectSummary[],
  id: string,
  change: (project: ProjectSummary) => ProjectSummary,
): readonly ProjectSummary[] {
  return projects.map((project) => (project.id === id ? change(project) : project));
}

export function changeDetail(
  details: ById<ProjectDetail>,
  id: string,
  change: (detail: ProjectDetail) => ProjectDetail,
): ById<ProjectDetail> {
  const detail = details[id];
  return detail ? { ...details, [id]: change(detail) } : details;
}

export function without<Value>(record: ById<Value>, id: string): ById<Value> {
  const { [id]: _, ...others } = record;
  return others;
}

export function latestFirst(a: { readonly updated_at: string }, b: { readonly updated_at: string }): number {
  return compareText(b.updated_at, a.updated_at);
}

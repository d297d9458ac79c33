import { createStore } from 'zustand/vanilla';
import type { ProjectMember } from '../../../shared/protocol/rest';
import { eachOf, or, recordOf, text } from '../../../shared/read';
import { onSignOut } from '../auth/resetAllStores';
import { backendApi } from '../backend/api';
import { Turns } from '../backend/turns';
import { keptSettings } from '../settings/keptSettings';

interface MembersData {
  /** Members, keyed by project id. Absent until they are loaded. */
  readonly byProject: Readonly<Record<string, readonly ProjectMember[]>>;
  readonly loading: Readonly<Record<string, boolean>>;
  /**
   * Everybody who was ever seen as a member, keyed by user id. The service no longer returns members who were
   * removed, but their messages stay.
   */
  readonly people: People;
}

interface Members extends MembersData {
  load(projectId: string): Promise<readonly ProjectMember[]>;
  invite(projectId: string, email: string): Promise<ProjectMember>;
  /** Removes a member. With `me` as the id, the user leaves the project. */
  remove(projectId: string, memberId: string): Promise<void>;
  forget(projectId: string): void;
  reset(): void;
}

export function memberForUser(
  members: readonly ProjectMember[] | undefined,
  userId: string | null | undefined,
): ProjectMember | undefined {
  return userId ? members?.find(({ user_id }) => user_id === userId) : undefined;
}

/** Returns the name of another member, who may have been removed since. */
export function teammateName(people: People, userId: string | null | undefined): string {
  const person = people[userId ?? ''];
  return person?.full_name || person?.email || 'a teammate';
}

const EMPTY: MembersData = { byProject: {}, loading: {}, people: {} };

type Person = Pick<ProjectMember, 'full_name' | 'email' | 'avatar_url'>;
type People = Readonly<Record<string, Person>>;

const PEOPLE_LIMIT = 500;
const person = recordOf<Person>({ full_name: or(text, null), email: text, avatar_url: or(text, null) });
const KEPT = keptSettings({ people: ['project.people', or(eachOf(person), {})] });

/** Adds the members to the known people. Returns the same record if nothing has changed. */
function withMembers(people: People, members: readonly ProjectMember[]): People {
  const seen = members.flatMap(({ user_id, full_name, email, avatar_url }) =>
    user_id ? [[user_id, { full_name, email, avatar_url }] as const] : [],
  );
  const isNew = seen.some(([id, person]) => JSON.stringify(people[id]) !== JSON.stringify(person));
  if (!isNew) return people;
  const others = Object.entries(people).filter(([id]) => !seen.some(([seenId]) => seenId === id));
  return Object.fromEntries([...others, ...seen].slice(-PEOPLE_LIMIT));
}

export const ProjectMembersStore = createStore<Members>()((set, get) => {
  const users = new Turns();

  return {
    ...EMPTY,

    load: async (projectId) => {
      const still = users.current();
      const write = (change: (state: Members) => Partial<MembersData>) => {
        if (still()) set(change);
      };
      write(({ loading }) => ({ loading: { ...loading, [projectId]: true } }));
      try {
        const { items } = await backendApi.projects.members.list(projectId);
        write(({ byProject }) => ({ byProject: { ...byProject, [projectId]: items } }));
        KEPT.change('people', (people) => withMembers(people, items)).then(
          (people) => write(() => ({ people })),
          (error: unknown) => console.error('The names of the members could not be saved', error),
        );
        return items;
      } finally {
        write(({ loading }) => ({ loading: { ...loading, [projectId]: false } }));
      }
    },

    invite: async (projectId, email) => {
      const still = users.current();
      const invited = await backendApi.projects.members.invite(projectId, email);
      if (still()) {
        set(({ byProject }) => {
          const members = byProject[projectId] ?? [];
          const isListed = members.some(({ id }) => id === invited.id);
          const next = isListed
            ? members.map((member) => (member.id === invited.id ? invited : member))
            : [...members, invited];
          return { byProject: { ...byProject, [projectId]: next } };
        });
      }
      return invited;
    },

    remove: async (projectId, memberId) => {
      await backendApi.projects.members.remove(projectId, memberId);
      if (memberId === 'me') {
        get().forget(projectId);
        return;
      }
      set(({ byProject }) => ({
        byProject: {
          ...byProject,
          [projectId]: (byProject[projectId] ?? []).filter(({ id }) => id !== memberId),
        },
      }));
    },

    forget: (projectId) => set(({ byProject: { [projectId]: _, ...byProject } }) => ({ byProject })),

    reset: () => {
      users.next();
      set(EMPTY);
    },
  };
});

onSignOut('projectMembers', () => ProjectMembersStore.getState().reset());

import { createStore } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../shared/lifecycle';
import type { AuthUser, Profile, SignInSession } from '../../../shared/protocol/rest';
import { backendApi } from '../backend/api';
import { ApiError, setUnauthorizedHandler } from '../backend/client';
import { Turns } from '../backend/turns';
import { SESSION_EXPIRED, userErrorMessage } from '../backend/userErrorMessage';
import { environmentProblem, isServiceLocal } from '../buildSettings';
import { AppInfoStore } from '../info/AppInfoStore';
import { registerMachine } from '../info/registerMachine';
import { ProjectsStore } from '../projects/ProjectsStore';
import { hostedAuthClient, renewAccessToken, SignInError } from './hostedAuthClient';
import { resetAllStores } from './resetAllStores';

export { currentAccessToken as getAccessToken } from './hostedAuthClient';

export type AuthStatus = 'loading' | 'signed_out' | 'verify' | 'needs_profile' | 'signed_in';

/** Empty when the step succeeded; the sentence to show when it did not. */
export interface FormAnswer {
  readonly error?: string;
}

export interface Auth {
  readonly status: AuthStatus;
  readonly session: SignInSession | null;
  readonly user: AuthUser | null;
  /** The address to which the last code went. */
  readonly pendingEmail: string;
  /** That code, where it went nowhere else. */
  readonly shownCode: string | null;
  /** Why the user is not let in, or not any more. */
  readonly blockedMessage: string | null;
  /** A fault of this build's settings; nobody can sign in while it is set. */
  readonly envError: string | null;

  init(): Promise<void>;
  requestOtp(email: string): Promise<FormAnswer>;
  verifyOtp(email: string, code: string): Promise<FormAnswer>;
  completeProfile(fullName: string): Promise<FormAnswer>;
  backToLogin(): void;
  signOut(): Promise<void>;
}

const SIGNED_OUT_ELSEWHERE = 'You signed out in another window.';
const INVALID_CODE = 'That code is invalid or has expired. Please request a new one.';

let stopFollowing: Stop | null = null;

/** Ends what `init` began to follow. */
export function endSignIn(): void {
  stopFollowing?.();
  stopFollowing = null;
}

export const AuthStore = createStore<Auth>()((set, get) => {
  /** Each ends when somebody is sent out. */
  const stays = new Turns();

  /** Back to the e-mail screen, with nothing left of the user. */
  function leave(): void {
    stays.next();
    resetAllStores();
    dolva.sync.setAccessToken(null);
    set({ status: 'signed_out', session: null, user: null });
  }

  /** For a session that ended without this window. */
  function expire(blockedMessage = SESSION_EXPIRED): void {
    const pendingEmail = get().user?.email ?? '';
    leave();
    set({ pendingEmail, blockedMessage });
  }

  function endHostedSession(): void {
    hostedAuthClient().signOut().catch(reportSignOut);
  }

  /**
   * Lets in the user of a session, on the session's own word when the service can't be asked. Answers the
   * error of a service that refuses them.
   */
  async function enter(session: SignInSession, email = ''): Promise<ApiError | null> {
    const still = stays.current();
    try {
      const { user, profile_complete } = await loadProfile();
      if (!still()) return null;
      set({ user, status: profile_complete ? 'signed_in' : 'needs_profile' });
      loadCatalogues();
    } catch (error) {
      if (!still()) return null;
      if (error instanceof ApiError && (error.code === 'email_not_allowed' || error.isUnauthorized))
        return error;
      const user = userOf(session, email);
      set({ user, status: user.full_name ? 'signed_in' : 'needs_profile' });
    }
    return null;
  }

  /** Goes on with a session that was there before: from an earlier launch or from another window. */
  async function resume(session: SignInSession): Promise<void> {
    set({ session, blockedMessage: null });
    void ProjectsStore.getState().load();
    const refusal = await enter(session);
    if (!refusal) return;
    endHostedSession();
    leave();
    set({ blockedMessage: userErrorMessage(refusal) });
  }

  function sessionChanged(session: SignInSession | null, elsewhere: boolean): void {
    const { status, user } = get();
    dolva.sync.setAccessToken(session?.access_token ?? null);
    set({ session });
    if (!session) {
      // The forms of the sign-in stay, and tell of it when they are sent.
      if (status === 'loading' || status === 'signed_in') {
        expire(elsewhere ? SIGNED_OUT_ELSEWHERE : undefined);
      }
    } else if (elsewhere && user && session.user.id === user.id) {
      // The name may have changed there. A user who had none yet has completed the sign-in with it.
      const full_name = userOf(session, '').full_name ?? user.full_name;
      set({ user: { ...user, full_name } });
      if (status !== 'needs_profile' || !full_name) return;
      set({ status: 'signed_in' });
      loadCatalogues();
    } else if (status !== 'loading' && elsewhere) {
      // Somebody signed in in another window, and all windows work for the same person.
      leave();
      dolva.sync.setAccessToken(session.access_token);
      set({ status: 'loading' });
      void resume(session);
    }
  }

  async function renewForCore(refused: string): Promise<void> {
    await renewAccessToken(refused);
    // The core waits for an answer, also when it is the old one.
    dolva.sync.setAccessToken(get().session?.access_token ?? null);
  }

  return {
    status: 'loading',
    session: null,
    user: null,
    pendingEmail: '',
    shownCode: null,
    blockedMessage: null,
    envError: null,

    async init() {
      const envError = environmentProblem();
      if (envError) {
        set({ envError, status: 'signed_out' });
        return;
      }
      // While somebody is being let in, `enter` deals with the refusal itself.
      setUnauthorizedHandler(() => {
        const { status } = get();
        if (status !== 'signed_in' && status !== 'needs_profile') return;
        expire();
        endHostedSession();
      });
      endSignIn();
      const owner = new Owner('sign-in');
      owner.own(hostedAuthClient().follow(sessionChanged));
      owner.own(dolva.sync.onTokenRefused((refused) => void renewForCore(refused)));
      stopFollowing = owner.end;

      const session = await hostedAuthClient()
        .session()
        .catch((error: unknown) => {
          console.error('The stored session could not be read', error);
          return null;
        });
      dolva.sync.setAccessToken(session?.access_token ?? null);
      if (session) await resume(session);
      else set({ status: 'signed_out', session: null });
    },

    async requestOtp(email) {
      const still = stays.current();
      const pendingEmail = email.trim();
      let shownCode: string | null;
      try {
        const { code } = await backendApi.auth.requestOtp(pendingEmail);
        shownCode = isServiceLocal() ? code : null;
      } catch (error) {
        return { error: userErrorMessage(error) };
      }
      if (still()) set({ pendingEmail, shownCode, status: 'verify', blockedMessage: null });
      return {};
    },

    async verifyOtp(email, code) {
      const still = stays.current();
      let session: SignInSession;
      try {
        session = await hostedAuthClient().verify(email, code);
      } catch (error) {
        return { error: isCodeRefused(error) ? INVALID_CODE : userErrorMessage(error) };
      }
      if (!still()) {
        endHostedSession();
        return {};
      }
      set({ session });
      const refusal = await enter(session, email);
      if (!refusal) return {};
      endHostedSession();
      const message = userErrorMessage(refusal);
      // The code screen goes away with this, so the e-mail screen has to say why.
      set({ status: 'signed_out', session: null, user: null, blockedMessage: message });
      return { error: message };
    },

    async completeProfile(fullName) {
      const still = stays.current();
      const full_name = fullName.trim();
      try {
        await backendApi.auth.updateFullName(full_name);
      } catch (error) {
        return { error: userErrorMessage(error) };
      }
      if (!still()) return {};
      set(({ user }) => ({ user: user && { ...user, full_name }, status: 'signed_in' }));
      loadCatalogues();
      return {};
    },

    backToLogin: () => set({ status: 'signed_out' }),

    async signOut() {
      // Without a connection the service takes long to fail, and the user wants to be out now.
      leave();
      set({ pendingEmail: '' });
      await hostedAuthClient().signOut();
    },
  };
});

/** Not where nobody knows the path: then the address of the sign-in service is wrong, and the code may be right. */
function isCodeRefused(error: unknown): boolean {
  return error instanceof SignInError && error.status < 500 && ![404, 405, 429].includes(error.status);
}

async function loadProfile(): Promise<Profile> {
  const profile = await backendApi.auth.me();
  void registerMachine();
  return profile;
}

function loadCatalogues(): void {
  const { loadModels, loadCommands } = AppInfoStore.getState();
  void loadModels();
  void loadCommands();
}

function userOf({ user }: SignInSession, email: string): AuthUser {
  const { full_name, display_name } = user.user_metadata ?? {};
  const name = [full_name, display_name].find((text) => typeof text === 'string' && text.trim() !== '');
  return { id: user.id, email: user.email || email, full_name: name?.trim() ?? null, avatar_url: null };
}

function reportSignOut(error: unknown): void {
  console.error('The sign-in service could not be told of the sign-out', error);
}

import { createStore } from 'zustand/vanilla';
import { Owner, type Stop } from '../../../shared/lifecycle';
import type { AuthUser, Profile, SignInSession } from '../../../shared/protocol/rest';
import { closeUserToasts } from '../../kit/notices/offerUndo';
import { backendApi } from '../backend/api';
import { ApiError, setUnauthorizedHandler } from '../backend/client';
import { Turns } from '../backend/turns';
import { SESSION_EXPIRED, userErrorMessage } from '../backend/userErrorMessage';
import { environmentProblem, isServiceLocal } from '../buildSettings';
import { AppInfoStore } from '../info/AppInfoStore';
import { registerMachine } from '../info/registerMachine';
import { ProjectsStore } from '../projects/ProjectsStore';
import { accessTokenAfter, hostedAuthClient, SignInError } from './hostedAuthClient';
import { resetAllStores } from './resetAllStores';

export { currentAccessToken as getAccessToken } from './hostedAuthClient';

export type AuthStatus = 'loading' | 'signed_out' | 'verify' | 'needs_profile' | 'signed_in';

/** Result of a step of the sign-in form. Without an error, the step succeeded. */
export interface FormResult {
  readonly error?: string;
}

export interface Auth {
  readonly status: AuthStatus;
  readonly session: SignInSession | null;
  readonly user: AuthUser | null;
  /** Address to which the latest code was sent. */
  readonly pendingEmail: string;
  /** The latest code, if the local service returned it instead of sending an e-mail. */
  readonly shownCode: string | null;
  /** Reason why the user can't sign in or was signed out. */
  readonly blockedMessage: string | null;
  /** Problem in the settings of this build. While it is set, nobody can sign in. */
  readonly envError: string | null;

  init(): Promise<void>;
  requestOtp(email: string): Promise<FormResult>;
  verifyOtp(email: string, code: string): Promise<FormResult>;
  completeProfile(fullName: string): Promise<FormResult>;
  backToLogin(): void;
  signOut(): Promise<void>;
}

const SIGNED_OUT_ELSEWHERE = 'You signed out in another window.';
const INVALID_CODE = 'That code is invalid or has expired. Please request a new one.';

let stopFollowing: Stop | null = null;

/** Stops the subscriptions that `init` started. */
export function endSignIn(): void {
  stopFollowing?.();
  stopFollowing = null;
}

export const AuthStore = createStore<Auth>()((set, get) => {
  /** Each sign-in lasts one turn, so that responses which arrive after the sign-out are ignored. */
  const signIns = new Turns();

  /** Clears all data of the user and returns to the e-mail screen. */
  function leave(): void {
    signIns.next();
    resetAllStores();
    closeUserToasts();
    dolva.sync.setAccessToken(null);
    set({ status: 'signed_out', session: null, user: null });
  }

  /** Signs the user out after the session has expired or was ended in another window. */
  function expire(blockedMessage = SESSION_EXPIRED): void {
    const pendingEmail = get().user?.email ?? '';
    leave();
    set({ pendingEmail, blockedMessage });
  }

  function endHostedSession(): void {
    hostedAuthClient().signOut().catch(reportSignOut);
  }

  /**
   * Signs in the user of a session. If the service can't be reached, the user data in the session is used.
   * Returns the error if the service refuses the user.
   */
  async function enter(session: SignInSession, email = ''): Promise<ApiError | null> {
    const still = signIns.current();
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

  /** Continues a session from an earlier launch or from another window. */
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
    // While the sign-in service was unavailable, the service refused the expired session, and what is loaded at
    // the start is missing.
    if (status === 'signed_in' && session?.user.id === user?.id && !ProjectsStore.getState().loaded) {
      void ProjectsStore.getState().load();
      loadCatalogues();
    }
    if (!session) {
      // The sign-in forms stay open, and show the problem when they are submitted.
      if (status === 'loading' || status === 'signed_in') {
        expire(elsewhere ? SIGNED_OUT_ELSEWHERE : undefined);
      }
    } else if (elsewhere && user && session.user.id === user.id) {
      // The name may have been changed in the other window. For a user without a name, this completes the
      // sign-in.
      const full_name = userOf(session, '').full_name ?? user.full_name;
      set({ user: { ...user, full_name } });
      if (status !== 'needs_profile' || !full_name) return;
      set({ status: 'signed_in' });
      loadCatalogues();
    } else if (status !== 'loading' && elsewhere) {
      // Another user signed in in another window, and all windows share one session.
      leave();
      dolva.sync.setAccessToken(session.access_token);
      set({ status: 'loading' });
      void resume(session);
    }
  }

  async function renewForCore(refused: string): Promise<void> {
    await accessTokenAfter(refused).catch(() => null);
    // The core waits for a response, even if the token is unchanged.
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
      // During the sign-in, `enter` handles refusals itself.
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
      const still = signIns.current();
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
      const still = signIns.current();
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
      // This closes the code screen, so the e-mail screen has to show the reason.
      set({ status: 'signed_out', session: null, user: null, blockedMessage: message });
      return { error: message };
    },

    async completeProfile(fullName) {
      const still = signIns.current();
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
      // Signs out locally first, because without a connection the request takes long to fail.
      leave();
      set({ pendingEmail: '' });
      await hostedAuthClient().signOut();
    },
  };
});

/**
 * Whether the service refused the code itself. A 404 or 405 means that the address of the sign-in service is
 * wrong, and a 429 that there were too many attempts.
 */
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
  console.error('The sign-in service could not be notified of the sign-out', error);
}

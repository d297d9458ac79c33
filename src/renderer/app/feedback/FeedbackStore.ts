import { toast } from 'sonner';
import { createStore } from 'zustand/vanilla';
import { onSignOut } from '../auth/resetAllStores';
import { backendApi } from '../backend/api';
import type { FeedbackBody, MessageRating } from '../backend/apiRecords';
import { Turns } from '../backend/turns';
import { AppInfoStore } from '../info/AppInfoStore';
import { keptSettings } from '../settings/keptSettings';

export type Rating = MessageRating['rating'];

/** Identifies a chat message, or a run that produced no message. */
export type RatedResponse = { readonly message_id: string } | { readonly run_id: string };

export type FeedbackTarget =
  | {
      readonly source: 'chat';
      readonly rating: Rating;
      readonly chatId: string;
      readonly response: RatedResponse;
    }
  | { readonly source: 'app'; readonly rating: Rating; readonly promptId: string }
  | {
      readonly source: 'viewer';
      readonly viewer: string;
      readonly fileName: string;
      readonly projectId?: string;
    };

interface FeedbackData {
  /** Ratings, keyed by `responseKey`. */
  readonly ratings: Readonly<Record<string, Rating>>;
  /** Subject of the open feedback dialog, or null. */
  readonly target: FeedbackTarget | null;
  /** Number of the user's actions in model viewers, up to `VIEWER_ACTIONS`. */
  readonly viewerActions: number;
  /** Whether the user was asked for feedback about the viewers since the start of the app. */
  readonly viewerPromptClosed: boolean;
  /**
   * Number of messages that the agent has understood and answered since the last prompt to rate the app, up to
   * `APP_REQUESTS`. Persists across restarts.
   */
  readonly appRequests: number;
}

export interface Feedback extends FeedbackData {
  hydrate(): Promise<void>;
  /** Loads the stored ratings of a chat. Ratings given in this page take precedence. */
  loadChat(chatId: string): Promise<void>;
  /** Sends the rating and opens a dialog for details. */
  rate(chatId: string, response: RatedResponse, rating: Rating): void;
  rateApp(rating: Rating): void;
  openViewer(target: Extract<FeedbackTarget, { source: 'viewer' }>): void;
  close(): void;
  /** Sends the details. If this fails, it throws and the dialog stays open. */
  submit(categories: readonly string[], details: string): Promise<void>;
  countViewerAction(): void;
  closeViewerPrompt(): void;
  countRequest(): void;
  closeAppPrompt(): void;
  /** Resets the usage counters, so that users aren't asked for a rating right after something went wrong. */
  noteFailure(): void;
  reset(): void;
}

/** Number of actions in model viewers after which the user is asked for feedback. */
export const VIEWER_ACTIONS = 90;
export const APP_REQUESTS = 5;

const EMPTY: FeedbackData = {
  ratings: {},
  target: null,
  viewerActions: 0,
  viewerPromptClosed: false,
  appRequests: 0,
};

export function responseKey(response: RatedResponse): string {
  return 'message_id' in response ? response.message_id : response.run_id;
}

const readCount = (stored: unknown) =>
  typeof stored === 'number' && stored > 0 ? Math.min(stored, APP_REQUESTS) : 0;

const KEPT = keptSettings({ appRequests: ['feedback.appRequests', readCount] });

function send(body: FeedbackBody): Promise<null> {
  const { info } = AppInfoStore.getState();
  return backendApi.feedback.send({ ...body, app_version: info?.app_version, platform: info?.platform });
}

export const FeedbackStore = createStore<Feedback>()((set, get) => {
  const users = new Turns();
  /**
   * Last request for each response or prompt. The next request waits for it, so that they arrive in order.
   */
  const pending = new Map<string, Promise<unknown>>();

  function sendInTurn(key: string, body: FeedbackBody, onFailure: () => void = () => {}): void {
    const still = users.current();
    const sending: Promise<unknown> = Promise.resolve(pending.get(key))
      .then(() => still() && send(body))
      .catch(() => {
        if (!still()) return;
        onFailure();
        toast.error('Could not save your rating');
      })
      .finally(() => {
        if (pending.get(key) === sending) pending.delete(key);
      });
    pending.set(key, sending);
  }

  function setRating(key: string, rating: Rating | undefined): void {
    set(({ ratings: { [key]: _, ...others } }) => ({
      ratings: rating ? { ...others, [key]: rating } : others,
    }));
  }

  return {
    ...EMPTY,

    async hydrate() {
      const still = users.current();
      const kept = await KEPT.load();
      if (still()) set(kept);
    },

    async loadChat(chatId) {
      const still = users.current();
      const answer = await backendApi.chats.feedback(chatId).catch(() => null);
      if (!answer || !still()) return;
      const stored = Object.fromEntries(answer.items.map(({ message_id, rating }) => [message_id, rating]));
      set(({ ratings }) => ({ ratings: { ...stored, ...ratings } }));
    },

    rate(chatId, response, rating) {
      const key = responseKey(response);
      const before = get().ratings[key];
      setRating(key, rating);
      set({ target: { source: 'chat', rating, chatId, response } });
      if (rating === 'bad') get().noteFailure();
      if (before === rating) return;
      sendInTurn(key, { source: 'chat', rating, chat_id: chatId, ...response }, () => {
        // The user may have changed the rating in the meantime.
        if (get().ratings[key] === rating) setRating(key, before);
      });
    },

    rateApp(rating) {
      const promptId = crypto.randomUUID();
      get().closeAppPrompt();
      set({ target: { source: 'app', rating, promptId } });
      sendInTurn(promptId, { source: 'app', rating, prompt_id: promptId });
    },

    openViewer: (target) => set({ target }),
    close: () => set({ target: null }),

    async submit(categories, text) {
      const { target } = get();
      if (!target) return;
      const still = users.current();
      const answer = { categories, details: text.trim() || undefined };
      switch (target.source) {
        case 'chat': {
          const { rating, chatId, response } = target;
          await pending.get(responseKey(response));
          await send({ source: 'chat', rating, chat_id: chatId, ...response, ...answer });
          if (still()) setRating(responseKey(response), rating);
          break;
        }
        case 'app': {
          const { rating, promptId } = target;
          await pending.get(promptId);
          await send({ source: 'app', rating, prompt_id: promptId, ...answer });
          break;
        }
        case 'viewer': {
          const { viewer, fileName, projectId } = target;
          await send({ source: 'viewer', viewer, file_name: fileName, project_id: projectId, ...answer });
        }
      }
      if (still()) set({ target: null });
      toast.success('Thanks for your feedback');
    },

    countViewerAction: () =>
      set(({ viewerActions }) =>
        viewerActions < VIEWER_ACTIONS ? { viewerActions: viewerActions + 1 } : {},
      ),
    closeViewerPrompt: () => set({ viewerPromptClosed: true }),

    countRequest() {
      const still = users.current();
      KEPT.change('appRequests', (count) => Math.min(count + 1, APP_REQUESTS)).then(
        (appRequests) => still() && set({ appRequests }),
        (error: unknown) => console.error('An answered message could not be counted', error),
      );
    },

    closeAppPrompt() {
      set({ appRequests: 0 });
      KEPT.save('appRequests', 0);
    },

    noteFailure() {
      set({ viewerActions: 0 });
      if (get().appRequests > 0) get().closeAppPrompt();
    },

    reset() {
      users.next();
      pending.clear();
      get().closeAppPrompt();
      set(EMPTY);
    },
  };
});

onSignOut('feedback', () => FeedbackStore.getState().reset());

import type { MachineRegistration } from '../../../shared/protocol/rest';
import { hostedAuthClient } from '../auth/hostedAuthClient';
import * as answers from './answers';
import type {
  ChatPatch,
  FeedbackBody,
  ManifestBody,
  ProjectPatch,
  RenderFields,
  SourcesBody,
} from './apiRecords';
import { ApiError, type BackendRequestOptions, backendBytes, backendJson } from './client';
import { userErrorMessage } from './userErrorMessage';

type Query = BackendRequestOptions['query'];

/** REST client of the hosted service, with one function for each endpoint. */
export const backendApi = {
  auth: {
    requestOtp: (email: string) =>
      backendJson(answers.sentCode, '/auth/request-otp', { method: 'POST', body: { email }, auth: false }),
    /** Has a short timeout, because the start of the app waits for this optional request. */
    me: () => backendJson(answers.profile, '/auth/me', { silenceMs: 8_000 }),
    /** The name is part of the account, which the sign-in service stores. */
    async updateFullName(name: string): Promise<void> {
      try {
        await hostedAuthClient().updateUser({ full_name: name, display_name: name });
      } catch (error) {
        throw new ApiError(400, 'invalid_request', userErrorMessage(error, ''));
      }
    },
  },
  machines: {
    register: (body: MachineRegistration) =>
      backendJson(answers.ignoreResponse, '/machines', { method: 'POST', body }),
  },
  models: { list: () => backendJson(answers.modelCatalog, '/models') },
  commands: { list: () => backendJson(answers.commandCatalog, '/commands') },
  projectTemplates: {
    list: () => backendJson(answers.templateIndex, '/project-templates'),
    download: (ext: string, version?: number, signal?: AbortSignal) =>
      backendBytes(at`/project-templates/${ext}`, { query: { version }, signal }),
  },
  projects: {
    list: () => backendJson(answers.listing(answers.project), '/projects'),
    create: (body: { readonly name: string }) =>
      backendJson(answers.project, '/projects', { method: 'POST', body }),
    get: (id: string) => backendJson(answers.projectDetail, at`/projects/${id}`),
    patch: (id: string, body: ProjectPatch) =>
      backendJson(answers.projectChange, at`/projects/${id}`, { method: 'PATCH', body }),
    remove: (id: string) => backendJson(answers.ignoreResponse, at`/projects/${id}`, { method: 'DELETE' }),
    putSources: (id: string, body: SourcesBody) =>
      backendJson(answers.sources, at`/projects/${id}/sources`, {
        method: 'PUT',
        body,
      }),
    putContextManifest: (id: string, body: ManifestBody) =>
      backendJson(answers.manifest, at`/projects/${id}/context-manifest`, {
        method: 'PUT',
        body,
      }),
    chats: {
      list: (id: string) => backendJson(answers.listing(answers.chat), at`/projects/${id}/chats`),
      create: (id: string, body: ChatPatch = {}) =>
        backendJson(answers.chat, at`/projects/${id}/chats`, { method: 'POST', body }),
    },
    members: {
      list: (id: string) => backendJson(answers.listing(answers.member), at`/projects/${id}/members`),
      invite: (id: string, email: string) =>
        backendJson(answers.member, at`/projects/${id}/members`, { method: 'POST', body: { email } }),
      /** Removes a member from the project. With `me` as the member, the user leaves it. */
      remove: (id: string, member: string) =>
        backendJson(answers.ignoreResponse, at`/projects/${id}/members/${member}`, { method: 'DELETE' }),
    },
  },
  chats: {
    patch: (id: string, body: ChatPatch) =>
      backendJson(answers.chat, at`/chats/${id}`, { method: 'PATCH', body }),
    remove: (id: string) => backendJson(answers.ignoreResponse, at`/chats/${id}`, { method: 'DELETE' }),
    messages: (id: string, query?: Query) =>
      backendJson(answers.messages, at`/chats/${id}/messages`, { query }),
    runs: (id: string) => backendJson(answers.listing(answers.run), at`/chats/${id}/runs`),
    feedback: (id: string) => backendJson(answers.listing(answers.rating), at`/chats/${id}/feedback`),
  },
  runs: {
    get: (id: string) => backendJson(answers.run, at`/runs/${id}`),
    events: (id: string, query?: Query) => backendJson(answers.runEvents, at`/runs/${id}/events`, { query }),
  },
  feedback: {
    send: (body: FeedbackBody) => backendJson(answers.ignoreResponse, '/feedback', { method: 'POST', body }),
  },
  uploads: {
    upload: (file: Blob, name: string, projectId?: string | null, signal?: AbortSignal) =>
      backendJson(answers.upload, '/uploads', {
        method: 'POST',
        formData: form({ file: [file, name], project_id: projectId, purpose: 'attachment' }),
        signal,
      }),
  },
  transcriptions: {
    create: (file: Blob, name: string, signal?: AbortSignal) =>
      backendJson(answers.transcript, '/transcriptions', {
        method: 'POST',
        formData: form({ file: [file, name] }),
        signal,
      }),
  },
  renders: {
    create: (projectId: string, image: Blob, fields: RenderFields, signal?: AbortSignal) =>
      backendJson(answers.renderJob, at`/projects/${projectId}/renders`, {
        method: 'POST',
        formData: form({ image: [image, 'view.png'], ...fields }),
        signal,
      }),
    get: (id: string, signal?: AbortSignal) => backendJson(answers.renderJob, at`/renders/${id}`, { signal }),
    image: (id: string, signal?: AbortSignal) => backendBytes(at`/renders/${id}/image`, { signal }),
    remove: (id: string) => backendJson(answers.ignoreResponse, at`/renders/${id}`, { method: 'DELETE' }),
  },
};

/** Builds a path and encodes the inserted ids, so that they can't change which endpoint is called. */
function at(texts: TemplateStringsArray, ...ids: readonly string[]): string {
  return String.raw({ raw: texts }, ...ids.map(encodeURIComponent));
}

type FormEntry = string | readonly [file: Blob, name: string] | null | undefined;

/** Builds form data without the empty entries. */
function form(entries: Readonly<Record<string, FormEntry>>): FormData {
  const data = new FormData();
  for (const [name, entry] of Object.entries(entries)) {
    if (!entry) continue;
    if (typeof entry === 'string') data.set(name, entry);
    else data.set(name, entry[0], entry[1]);
  }
  return data;
}

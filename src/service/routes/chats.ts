import type { ChatSummary } from '../../shared/protocol/rest';
import type { ChatPlace } from '../chat/Clients';
import type { Fields } from '../http/Fields';
import { type Call, type Route, route } from '../http/route';
import type { Chat, ChatChange } from '../storage/Chats';

export const chatRoutes: readonly Route[] = [
  route('GET', '/projects/:project/chats', ({ service, caller, params }) => {
    const { id } = service.projects.get(caller.user, params.project);
    return { items: service.chats.list(id).map(summaryOf) };
  }),
  route('POST', '/projects/:project/chats', async ({ service, caller, params, json }) => {
    const { id } = service.projects.get(caller.user, params.project);
    return summaryOf(service.chats.create(id, changeIn(await json())));
  }),
  route('PATCH', '/chats/:chat', async (call) => {
    const { id } = chatOf(call);
    const fields = await call.json();
    const change = changeIn(fields);
    const chat = call.service.chats.change(id, change);
    if (change.name !== undefined) call.service.clients.sendChatUpdate(chat);
    return summaryOf(chat);
  }),
  route('DELETE', '/chats/:chat', (call) => {
    const { id } = chatOf(call);
    const inChat = (place: ChatPlace) => place.chatId === id;
    call.service.activeRuns.cancel(inChat);
    call.service.chats.remove(id);
    call.service.clients.dismiss(inChat, 4404, 'chat deleted');
  }),
  route('GET', '/chats/:chat/messages', (call) => ({ items: call.service.chats.messages(chatOf(call).id) })),
  route('GET', '/chats/:chat/runs', (call) => ({ items: call.service.runs.list(chatOf(call).id) })),
  route('GET', '/chats/:chat/feedback', (call) => {
    return { items: call.service.feedback.ratings(call.caller.user, chatOf(call).id) };
  }),
];

function chatOf({ service, caller, params }: Call<'chat'>): Chat {
  return service.chatFor(caller.user, params.chat);
}

function changeIn(fields: Fields): ChatChange {
  return {
    name: fields.all.name === undefined ? undefined : fields.filledText('name'),
    model: fields.optionalText('model'),
    reasoning_effort: fields.optionalText('reasoning_effort'),
    commands: fields.all.commands === undefined ? undefined : fields.texts('commands'),
  };
}

function summaryOf({ project_id: _, ...chat }: Chat): ChatSummary {
  return chat;
}

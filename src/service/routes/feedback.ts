import { invalid } from '../failure';
import { type Route, route } from '../http/route';

const SOURCES = ['chat', 'app', 'viewer'];

export const feedbackRoutes: readonly Route[] = [
  route('POST', '/feedback', async ({ service, caller, json }) => {
    const fields = await json();
    if (!SOURCES.includes(fields.text('source'))) throw invalid('“source” must be chat, app or viewer.');
    const chatId = fields.optionalText('chat_id');
    if (chatId !== undefined) service.chatFor(caller.user, chatId);
    service.feedback.add(caller.user, {
      chatId: chatId ?? null,
      responseId: fields.optionalText('message_id') ?? fields.optionalText('run_id') ?? null,
      rating: fields.optionalText('rating') ?? null,
      body: fields.all,
    });
  }),
];

import { invalid, unavailable } from '../failure';
import { openRoute, type Route, route } from '../http/route';

export const fileRoutes: readonly Route[] = [
  route('POST', '/uploads', async ({ service, caller, form }) => {
    const fields = await form();
    const file = fields.get('file');
    if (!(file instanceof File)) throw invalid('The form has no file.');
    const projectId = fields.get('project_id');
    if (typeof projectId === 'string') service.projects.get(caller.user, projectId);
    return service.uploads.add(caller.user, file);
  }),
  route('POST', '/chats/:chat/files/upload-urls', async ({ service, caller, params, origin, json }) => {
    const chat = service.chatFor(caller.user, params.chat);
    const items = (await json()).records('files').map((file) => {
      const [area, path] = [file.text('area'), file.text('path')];
      return {
        area,
        path,
        url: `${origin}/api/v1/blobs/${service.folderCopies.addressOf(chat, area, path)}`,
      };
    });
    return { items };
  }),
  openRoute('PUT', '/blobs/:name', async ({ service, params, query, bytes }) => {
    const { folderCopies } = service;
    folderCopies.checkAddress(params.name, query);
    const block = query.get('blockid');
    if (block !== null) return folderCopies.writeBlock(params.name, block, await bytes());
    if (query.get('comp') !== 'blocklist') return folderCopies.write(params.name, await bytes());
    const ids = (await bytes()).toString().matchAll(/<Latest>([^<]+)<\/Latest>/g);
    return folderCopies.joinBlocks(
      params.name,
      [...ids].map(([, id = '']) => id),
    );
  }),
  route('POST', '/transcriptions', () => {
    throw unavailable('Voice input is');
  }),
];

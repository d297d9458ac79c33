import { missing, unavailable } from '../failure';
import { type Route, route } from '../http/route';

export const renderRoutes: readonly Route[] = [
  route('POST', '/projects/:project/renders', () => {
    throw unavailable('Rendering is');
  }),
  route('GET', '/renders/:render', () => {
    throw missing('render');
  }),
  route('GET', '/renders/:render/image', () => {
    throw missing('render');
  }),
  route('DELETE', '/renders/:render', () => {
    throw missing('render');
  }),
];

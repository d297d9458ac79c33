import { useEffect, useState } from 'react';
import { WebViewClient, type WebViewQuery } from './webView/WebViewClient';

/** Opens a web page for as long as the component is mounted. Later changes of `query` have no effect. */
export function useWebView(query: WebViewQuery): WebViewClient {
  const [client] = useState(() => new WebViewClient(query));
  useEffect(() => client.open(), [client]);
  return client;
}

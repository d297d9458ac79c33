import { useEffect, useState } from 'react';
import { WebViewClient, type WebViewQuery } from './webView/WebViewClient';

/** A web page that lives as long as the component; what it began with never changes. */
export function useWebView(query: WebViewQuery): WebViewClient {
  const [client] = useState(() => new WebViewClient(query));
  useEffect(() => client.open(), [client]);
  return client;
}

import { net } from 'electron'

/** Unlike Node's own `fetch`, it follows the system's proxy and certificates, as the page's socket does. */
export const systemFetch = (url: string, init: RequestInit): Promise<Response> => net.fetch(url, init)

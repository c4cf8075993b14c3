import type { HttpAnswer } from './httpRequest.ts'

/**
 * Whether a proxy's page stands in the place of a storage host's answer, also with status 200. Some hosts call their own
 * empty answer to an upload HTML, too.
 */
export const isProxyPage = ({ headers, bytes }: Pick<HttpAnswer, 'headers' | 'bytes'>): boolean =>
  headers['content-type']?.startsWith('text/html') === true && /^\s*</.test(bytes.toString('utf8', 0, 100))

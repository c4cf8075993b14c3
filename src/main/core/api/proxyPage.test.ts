/*
 * Checks that an HTML content type alone does not make a proxy's page: the body must also start
 * with `<`, after white space at most.
 */
import { expect, test } from 'vitest'

import { isProxyPage } from './proxyPage.ts'

test.each([
  { what: 'a page', body: '\n<!doctype html><p>Uploads are blocked here.', is: true },
  { what: 'a storage host’s empty answer to an upload', body: '', is: false },
  { what: 'a sealed file that was stored as HTML', body: '\u0003\u0017<', is: false },
])('$what that calls itself HTML: $is', ({ body, is }) => {
  const headers = { 'content-type': 'text/html; charset=UTF-8' }
  expect(isProxyPage({ headers, bytes: Buffer.from(body) })).toBe(is)
})

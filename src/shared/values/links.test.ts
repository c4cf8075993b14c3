import { expect, test } from 'vitest'

import { firstLink, splitLinks } from '#shared/messages/messageLinks.ts'

import { fetchAllowed, safeActionHref, safeHref } from './links.ts'

test.each([
  { raw: 'https://Care.example', action: 'https://care.example/', href: 'https://care.example/' },
  { raw: 'http://care.example/a', action: null, href: 'http://care.example/a' },
  { raw: 'https://bank.example@evil.example/', action: null, href: null },
  { raw: 'https://:x@evil.example/', action: null, href: null },
  { raw: 'javascript:alert(1)', action: null, href: null },
  { raw: ' mailto:ada@care.example ', action: null, href: 'mailto:ada@care.example' },
  { raw: '/settings', action: null, href: null },
])('where $raw may lead', ({ raw, action, href }) => {
  expect([safeActionHref(raw), safeHref(raw)]).toEqual([action, href])
})

test.each([
  { why: 'a public page', url: 'https://news.example.org/a?utm_source=x', may: true },
  { why: 'longer words are no secret', url: 'https://a.org/resetting/verify2', may: true },
  { why: 'our own pages', url: 'https://forms.kivo.example./x', may: false },
  { why: 'a link that can be used once', url: 'https://a.org/reset-password', may: false },
  { why: 'a key in the query', url: 'https://a.org/?X-Amz-Date=1', may: false },
  { why: 'another port', url: 'https://a.org:8443/', may: false },
  { why: 'numbers for a host', url: 'https://0x7f.1/', may: false },
  { why: 'this network', url: 'https://printer.local/', may: false },
])('whether a page may be looked up: $why', ({ url, may }) => {
  expect(fetchAllowed(url, 'kivo.example')).toBe(may)
})

test.each([
  { text: 'See Care.Health.', links: ['https://care.health'] },
  { text: 'https://Wiki.org/A_(B) (or https://x.org/a).', links: ['https://wiki.org/A_(B)', 'https://x.org/a'] },
  { text: 'ada@care.com, notes.md, 555.123.4567, community.community', links: [] },
  { text: '“www.a.org/“ and b.co.uk/x?y=1#z!', links: ['https://www.a.org/', 'https://b.co.uk/x?y=1#z'] },
  { text: `${'a'.repeat(64)}.com https://user:pass@a.org`, links: [] },
])('the links of $text', ({ text, links }) => {
  const pieces = splitLinks(text)
  expect(pieces.flatMap((piece) => (piece.kind === 'link' ? [piece.url] : []))).toEqual(links)
  expect(firstLink(text)).toBe(links[0] ?? null)
  expect(pieces.map((piece) => piece.text.toLowerCase()).join('')).toBe(text.toLowerCase())
})

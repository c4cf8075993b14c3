import { expect, test } from 'vitest'

import { normalizeVideoLink, safeVideoLink, videoLinkInputProblem, videoLinkLabel } from './videoLink.ts'

test.each([
  ['  meet.example/room ', null],
  ['', null],
  ['http://meet.example', 'Use an https:// link.'],
  ['javascript:alert(1)', 'Use an https:// link.'],
  ['meet.example:8443/room', 'Use an https:// link.'],
  ['https://ana:secret@meet.example', 'Remove the user name or password from the link.'],
  ['https://intranet/room', 'Paste the full link from your video tool.'],
  ['https://meet.example./room', 'Paste the full link from your video tool.'],
  ['meet.example/a b', 'A link can’t contain spaces.'],
  // Short enough as typed, too long once stored.
  [`meet.example/${'a'.repeat(485)}`, 'That link is too long.'],
])('the typed link %j', (input, problem) => expect(videoLinkInputProblem(input)).toBe(problem))

test('a stored link reads back unchanged from its display form, and only https links are shown', () => {
  const links = ['https://meet.example/room', 'https://meet.example:8443/room', 'HTTPS://meet.example']
  expect(links.map(videoLinkLabel).map(normalizeVideoLink)).toEqual(links)
  expect([...links, 'meet.example', 'javascript:alert(1)'].map(safeVideoLink)).toEqual([...links, null, null])
})

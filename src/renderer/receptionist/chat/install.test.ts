/*
 * Checks the two guards around installing the chat: which ids may go into the snippet, and which
 * typed addresses give a domain.
 */
import { expect, test } from 'vitest'

import { embedSnippet } from './embedSnippet.ts'
import { cleanDomain } from './websiteHost.ts'

test('the code for the website holds no markup but its own', () => {
  // Both trailing slashes go, so the path starts with a single one.
  expect(embedSnippet('https://forms.example//', 'w_1-A')).toBe(
    '<!-- Kivo Chat Widget -->\n<script src="https://forms.example/v1/chat.js" data-widget-id="w_1-A"></script>\n<!-- End Kivo Chat Widget -->',
  )
  // Even a line break at the end is refused, as is an empty id.
  for (const id of ['"><script src=//evil.example>', 'w 1', 'w1\n', ''])
    expect(embedSnippet('https://forms.example', id)).toBeNull()
})

test.each([
  { typed: ' HTTPS://WWW.Blog.Example.com/about?x=1 ', gives: 'blog.example.com' },
  { typed: 'example', gives: null },
  { typed: 'javascript:alert(1)', gives: null },
  { typed: 'exa mple.com', gives: null },
  { typed: '', gives: null },
])('cleanDomain: "$typed"', ({ typed, gives }) => expect(cleanDomain(typed)).toBe(gives))

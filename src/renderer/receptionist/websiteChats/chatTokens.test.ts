import { expect, test } from 'vitest'

import { chatTokens, type ChatToken, type InlineToken } from './chatTokens.ts'

/** The tokens as short text: [link], **strong**, _em_, a "/" for a line break and "•" for each item of a list. */
const short = (tokens: readonly (ChatToken | InlineToken)[]): string =>
  tokens
    .map((token) => {
      if (token.kind === 'text') return token.text
      if (token.kind === 'link') return `[${token.text}]`
      if (token.kind === 'lineBreak') return '/'
      if (token.kind === 'list') return `{${token.items.map((item) => `•${short(item)}`).join('')}}`
      const mark = token.kind === 'strong' ? '**' : '_'
      return `${mark}${short(token.children)}${mark}`
    })
    .join('')

const site = 'https://example.com'

test.each([
  [`See ${site}, then call.`, `See [${site}], then call.`],
  [`(${site}/a_(b)) **${site}**`, `([${site}/a_(b)]) **[${site}]**`],
  [`_${site}_ ${site}’`, `_[${site}]_ [${site}’]`],
  ['http://... mailto:a@b.c https://me:secret@example.com', 'http://... mailto:a@b.c https://me:secret@example.com'],
  ['javascript:alert(1) <b>x</b>', 'javascript:alert(1) <b>x</b>'],
  ['**a *b* c** 2*3*4 snake_case_name', '**a _b_ c** 2*3*4 snake_case_name'],
  ['_a_*b*', '_a__b_'],
  ['a__b__c', 'a**b**c'],
  ['- a\n• b\n3. c\nend', '{•a•b•c}end'],
  ['- a\n\n- b\n - c', '{•a}{•b} - c'],
  ['a\r\n\rb\n', 'a//b/'],
  [`\uE000 ${site}`, `\uFFFD [${site}]`],
  ['x'.repeat(10_001), `${'x'.repeat(10_000)}…`],
])('%j', (text, shown) => expect(short(chatTokens(text))).toBe(shown))

test('a link leads where its text says', () => {
  expect(chatTokens('HTTPS://Example.com')).toEqual([
    { kind: 'link', text: 'HTTPS://Example.com', url: 'https://example.com/' },
  ])
})

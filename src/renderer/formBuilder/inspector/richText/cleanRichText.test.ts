import { expect, test } from 'vitest'

import { richToPlain } from '#renderer/formspec/edit/richToPlain.ts'

import { cleanRichText } from './cleanRichText.ts'

const LINK = '<a href="https://a.example/" target="_blank" rel="noopener noreferrer">site</a>'

test.each([
  {
    why: 'a line keeps its signs',
    typed: 'Terms &amp; &lt;Conditions&gt;',
    gives: '<p>Terms &amp; &lt;Conditions&gt;</p>',
  },
  { why: 'a second line is a paragraph', typed: 'one<div>two</div><div></div>', gives: 'one<p>two</p>' },
  { why: 'older tags are renamed', typed: '<p><b>b</b><i>i</i></p>', gives: '<p><strong>b</strong><em>i</em></p>' },
  { why: 'other formatting leaves its words', typed: '<p style="color:red"><u>a</u></p>', gives: '<p>a</p>' },
  { why: 'a safe link', typed: '<p><a href="https://a.example" onclick="x()">site</a></p>', gives: `<p>${LINK}</p>` },
  { why: 'an unsafe link leaves its words', typed: '<p><a href="javascript:x()">site</a></p>', gives: '<p>site</p>' },
])('$why', ({ typed, gives }) => {
  const box = document.createElement('div')
  box.innerHTML = typed
  expect(cleanRichText(box)).toBe(gives)
})

test.each([
  ['<p>one</p><p>two</p>', 'one\ntwo'],
  ['<p><br></p><p>&nbsp;</p>', ''],
  ['<p>&amp;lt;</p>', '&lt;'],
  ['<your name>', '<your name>'],
])('the words of %s', (markup, words) => expect(richToPlain(markup)).toBe(words))

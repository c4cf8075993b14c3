import { cleanMarkup } from '#renderer/formspec/controls/cleanMarkup.ts'
import { isRichText } from '#shared/formspec/richText.ts'
import { safeHref } from '#shared/values/links.ts'

/** What a paragraph can hold. Of other elements, only the content stays. */
const TAGS: Partial<Record<string, string>> = {
  P: 'p',
  DIV: 'p',
  BR: 'br',
  STRONG: 'strong',
  B: 'strong',
  EM: 'em',
  I: 'em',
  A: 'a',
  UL: 'ul',
  OL: 'ol',
  LI: 'li',
}

/** Named entities only: they are the ones that `richToPlain` reads. */
const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')

function markupOf(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return escaped(node.textContent ?? '')
  if (!(node instanceof Element)) return ''
  const inner = [...node.childNodes].map(markupOf).join('')
  const tag = TAGS[node.tagName]
  if (tag === 'br') return '<br>'
  if (tag !== 'a') return tag ? `<${tag}>${inner}</${tag}>` : inner
  const href = safeHref(node.getAttribute('href'))
  return href ? `<a href="${escaped(href)}" target="_blank" rel="noopener noreferrer">${inner}</a>` : inner
}

/** The box's content as it is stored. It always holds a tag, or its entities would be read as plain text. */
export function cleanRichText(box: Node): string {
  const markup = [...box.childNodes].map(markupOf).join('').replaceAll('<p></p>', '').trim()
  return markup && !isRichText(markup) ? `<p>${markup}</p>` : markup
}

/** What the box shows for a stored text, which may come from anywhere. */
export function editorNodes(text: string): Node[] {
  if (isRichText(text)) return [...cleanMarkup(cleanRichText(cleanMarkup(text))).childNodes]
  return text.split('\n').flatMap((line, index) => {
    const words = line ? [document.createTextNode(line)] : []
    return index > 0 ? [document.createElement('br'), ...words] : words
  })
}

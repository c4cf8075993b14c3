import DOMPurify from 'dompurify'

import { NEW_WINDOW } from '#renderer/formspec/page/dom.ts'
import { safeHref } from '#shared/values/links.ts'

const ALLOWED_TAGS =
  'h1 h2 h3 h4 h5 h6 p div br hr strong b em i u a ul ol li blockquote table thead tbody tr th td'.split(' ')

/** Formatting and links only: no style, picture or control. Links open beside the form, so no answers are lost. */
export function cleanMarkup(markup: string): DocumentFragment {
  const fragment =
    DOMPurify.sanitize(markup, {
      ALLOWED_TAGS,
      ALLOWED_ATTR: ['href', 'colspan', 'rowspan'],
      ALLOW_DATA_ATTR: false,
      ALLOW_ARIA_ATTR: false,
      RETURN_DOM_FRAGMENT: true,
    }) ?? new DocumentFragment()
  for (const link of fragment.querySelectorAll('a')) {
    const href = safeHref(link.getAttribute('href'))
    if (href) Object.assign(link, { href, ...NEW_WINDOW })
    else link.replaceWith(...link.childNodes)
  }
  return fragment
}

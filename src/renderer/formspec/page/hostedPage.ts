// The page around a form in the client look: at the form's link, and in the builder's canvas.
import { FORM_COPY, privacyLine } from '#renderer/formspec/formCopy.ts'
import {
  applyHostedPageStyle,
  themeChrome,
  type HostedPageStyle,
  type PageChrome,
} from '#renderer/formspec/look/pageChrome.ts'

import { poweredBy } from './branding.ts'
import { h } from './dom.ts'
import { icon, type IconName } from './icons.ts'

export interface HostedPageOptions {
  practiceName?: string | undefined
  practiceLogoUrl?: string | undefined
  showBranding?: boolean | undefined
  showKivoBranding?: boolean | undefined
  showHipaaBadge?: boolean | undefined
  /** The form draws its own title, so the page draws no intro. */
  formHasTitle?: boolean | undefined
  title?: string | undefined
  description?: string | undefined
  /** The lead when there is no description. */
  hostedHeaderText?: string | undefined
  showHostedHeader?: boolean | undefined
  style?: HostedPageStyle | undefined
}

/**
 * Expects a trimmed name, since a leading space would use up one of the two parts. 'Anna Maria
 * Berg' is cut after two words and gives 'AM'.
 */
const initialsOf = (name: string) =>
  name
    .split(/\s+/, 2)
    .map(([first]) => first)
    .join('')
    .toUpperCase()

function createPracticeHeader({ practiceName, practiceLogoUrl: src }: HostedPageOptions, chrome: PageChrome) {
  const name = practiceName?.trim() ?? ''
  // With the switch off or the name blank this is falsy, and `h` leaves it out.
  const label = chrome.practiceName && name && h('span', 'cp-practice__name', name)
  // The initials are hidden from screen readers, as they are only a picture of the name.
  const tile = name && h('span', { class: 'cp-practice__tile', 'aria-hidden': 'true' }, initialsOf(name))
  // The tile stands in when there is no logo address. The image's alt text is the name only if the
  // name isn't written beside it.
  const logo =
    chrome.practiceLogo && (src ? h('img', { class: 'cp-practice__logo', src, alt: label ? '' : name }) : tile)
  return logo || label ? h('header', 'cp-practice', logo, label) : null
}

function createIntro(
  { title, description, hostedHeaderText, showHostedHeader, formHasTitle }: HostedPageOptions,
  chrome: PageChrome,
) {
  // `||` lets an empty description give way to the header text.
  const lead = description || hostedHeaderText
  // Only an explicit false turns the header off; undefined shows it. A title or a lead alone is
  // enough for an intro.
  if (showHostedHeader === false || formHasTitle || !chrome.formTitle || !(title || lead)) return null
  return h('div', 'cp-section', title && h('h1', 'cp-title', title), lead && h('p', 'cp-lead', lead))
}

const footerIcon = (name: IconName) => h('span', 'cp-footer__icon', icon(name))

export function buildHostedPage(options: HostedPageOptions = {}) {
  // Only the theme's switches are needed here, because colours, font and width reach the page
  // through `applyHostedPageStyle`.
  const chrome = themeChrome({ show: options.style?.show }, 'link', {
    practiceBranding: options.showBranding,
    kivoBranding: options.showKivoBranding,
    hipaaBadge: options.showHipaaBadge,
  })
  const intro = createIntro(options, chrome)
  // This empty node is handed back for the caller to put the form in, so the page can be built
  // before the form.
  const formMount = h('div')
  const formSection = h('div', 'cp-form', formMount)
  // Kept in a variable because the wording changes once the form is sent.
  const privacyWords = h('span', {}, privacyLine(options.practiceName, false))
  const footer = h(
    'footer',
    'cp-footer',
    chrome.privacyNote && h('p', 'cp-footer__line', footerIcon('lock'), privacyWords),
    chrome.hipaaBadge && h('p', 'cp-footer__badge', footerIcon('shield'), FORM_COPY.hipaa),
    chrome.kivoBranding && poweredBy('cp-footer__powered'),
  )
  // A missing header or intro is null here and `h` skips it.
  const main = h('main', 'cp-main', createPracticeHeader(options, chrome), intro, formSection)
  const page = h('div', 'cp-page', h('div', 'cp-column', main, footer))
  applyHostedPageStyle(page, options.style)

  // The intro is taken out but kept, so the same node can return to its place before the form.
  // Repeating either call changes nothing further: removing a detached node has no effect, and
  // `before` puts the intro where it already is.
  function showSent(sent: boolean) {
    if (sent) intro?.remove()
    else if (intro) formSection.before(intro)
    formSection.classList.toggle('is-sent', sent)
    privacyWords.textContent = privacyLine(options.practiceName, sent)
  }

  return { page, formMount, setSent: () => showSent(true), setUnsent: () => showSent(false) }
}

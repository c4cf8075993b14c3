/*
 * Draws the parts of a form that name the practice and the product: the header, the footer and the
 * product link. The switches in `PageChrome` decide what is wanted, and the header also checks
 * that there is something to show.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { FORM_COPY } from '#renderer/formspec/formCopy.ts'
import type { PageChrome } from '#renderer/formspec/look/pageChrome.ts'

import { h, NEW_WINDOW } from './dom.ts'
import { icon } from './icons.ts'

export interface PracticeBrand {
  name?: string | undefined
  logoUrl?: string | undefined
}

export const poweredBy = (className: string) =>
  h('p', className, FORM_COPY.poweredBy, h('a', { href: kivoConfig.siteUrl, ...NEW_WINDOW }, FORM_COPY.product))

/** The classic look's own header. The client look has the hosted page's. */
export function renderPracticeHeader(practice: PracticeBrand, chrome: PageChrome): HTMLElement | null {
  const name = practice.name?.trim() ?? ''
  const showsName = chrome.practiceName && name !== ''
  // Only an https address counts as a logo, in either letter case. A missing one is tested as an
  // empty string and fails.
  const showsLogo = chrome.practiceLogo && /^https:\/\//i.test(practice.logoUrl ?? '')
  // Returning null spares the page an empty box.
  if (!showsName && !showsLogo) return null
  // Beside a visible name the logo's alt text is empty, so that a screen reader doesn't say the
  // name twice.
  return h(
    'div',
    'kivo-form__practice',
    showsLogo && h('img', { class: 'kivo-form__practice-logo', src: practice.logoUrl, alt: showsName ? '' : name }),
    showsName && h('span', 'kivo-form__practice-name', name),
  )
}

export const renderFormFooter = (chrome: PageChrome) =>
  h(
    'div',
    'kivo-form__footer',
    chrome.hipaaBadge && h('p', 'kivo-form__badge', icon('shield'), FORM_COPY.hipaa),
    chrome.kivoBranding && poweredBy('kivo-form__powered'),
  )

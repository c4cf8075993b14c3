import { useEffect, useEffectEvent } from 'react'

import type { LegalDocument } from '#shared/account/legal.ts'

/** Window events through which pages communicate without importing each other, each with its detail. */
export interface PageEvents {
  /** Opens a path, as links and notices do. */
  'kivo-navigate': string
  /** Messages is about to open this path of its own. The field of the conversation before must take no more keys. */
  'kivo:messages-asked': string
  /** Opens the dialer, with a number as someone typed or stored it, or with none; on a line, or on the last one used. */
  'kivo:open-dialer': { number: string; lineId: string | null }
  /** A call abroad was refused before it started. */
  'kivo-call-not-allowed': { number: string; lineId: string | null }
  /** The service refused something until the practice's 911 setup is complete. */
  'kivo:e911-setup': null
  /** That setup is complete now. */
  'kivo:e911-ready': null
  /** The session changed: a name, a practice, a right. */
  'kivo-session-refresh': null
  /** The person erased Kivo's data on this computer, so everything starts over with nobody signed in. */
  'kivo:erased': null
  /** Shows these documents; without any, all of them. */
  'kivo:legal-review': LegalDocument[]
  /** The legal hold is over, so held requests work again. */
  'kivo:terms-accepted': null
  'kivo:practice-todos-stale': null
  'kivo:need-you-stale': null
  'kivo:practice-hours-saved': null
  /** The waitlist was looked at, or a time opened up. */
  'kivo:waitlist-attention': null
  'kivo-contacts-changed': null
  /** Forms were sent; the detail is the new send's id. */
  'kivo:forms-sent-changed': string
  /** The daily limit paused outgoing texts. */
  'kivo-texting-paused': null
  'kivo-payments-capability-stale': null
  /** A start record waits for the send-fax dialog to take it. */
  'kivo:open-send-fax': null
  /** The card that offers to set up fax was dismissed. */
  'kivo:fax-hint': null
  /** A group text waits for the Messages page to take it. */
  'kivo:group-text': null
}

export function tellPages<Name extends keyof PageEvents>(name: Name, detail: PageEvents[Name]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}

export function onPageEvent<Name extends keyof PageEvents>(
  name: Name,
  listener: (detail: PageEvents[Name]) => void,
): () => void {
  const hear = (event: Event) => listener((event as CustomEvent<PageEvents[Name]>).detail)
  window.addEventListener(name, hear)
  return () => window.removeEventListener(name, hear)
}

export function usePageEvent<Name extends keyof PageEvents>(
  name: Name,
  listener: (detail: PageEvents[Name]) => void,
): void {
  const hear = useEffectEvent(listener)
  useEffect(() => onPageEvent(name, (detail) => hear(detail)), [name])
}

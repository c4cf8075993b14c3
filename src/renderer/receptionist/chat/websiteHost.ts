import { shownHost } from '#shared/values/links.ts'

/** The host of a website as people type it, without "www."; empty if there is none. */
export function hostOf(website: string | null | undefined): string {
  const text = website?.trim() ?? ''
  return text && shownHost(/^https?:\/\//i.test(text) ? text : `https://${text}`)
}

/** The domain in what someone typed or pasted, or null. */
export function cleanDomain(typed: string): string | null {
  const host = hostOf(typed)
  return /^[a-z\d-]+(\.[a-z\d-]+)+$/.test(host) ? host : null
}

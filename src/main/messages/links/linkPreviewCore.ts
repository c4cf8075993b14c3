/*
 * Turns a link into a card for the screen and opens links, on behalf of one practice. A preview
 * request passes the address check and the practice's switch, then takes the cached answer or
 * starts a load, which fetches the page, reads its words and fetches its picture last. Cache and
 * switch live in the closure, so each call to the factory starts with neither. A load that fails
 * ends as null, just like a page without a preview.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { MessagingSettings } from '#shared/messages/messagingSettings.ts'
import { DAY_MS, MINUTE_MS } from '#shared/time/day.ts'
import { fetchAllowed, openableUrl, shownHost, type LinkPreviewCard } from '#shared/values/links.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import { fetchFollowing, type FetchRules } from './fetchFollowing.ts'
import { parsePreview } from './parsePreview.ts'

const PREVIEW_LIMITS = {
  totalMs: 15_000,
  htmlBytes: 512 * 1024,
  imageBytes: 1024 * 1024,
  cacheEntries: 200,
  cacheMs: DAY_MS,
  switchMs: 5 * MINUTE_MS,
}
const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']

export interface LinkPreviewDeps {
  /** The service's own domain; its pages are never fetched. */
  domain: string
  connection: FetchRules['connection']
  readSettings: () => Promise<Pick<MessagingSettings, 'link_previews'> | null>
  openExternal: (url: string) => Promise<'blocked' | 'cancelled' | 'opened'>
  now: () => number
  info: LogEvent
}

/** Previews for one practice. Links may tell of a client, so none is logged. */
export function createLinkPreviews({ domain, connection, readSettings, openExternal, now, info }: LinkPreviewDeps) {
  /** Holds running fetches too, so that everyone who asks for a link shares one. */
  const cache = new Map<string, { at: number; card: Promise<LinkPreviewCard | null> }>()
  // Null until a read or a save has told the state. Each change puts a new object here, so
  // comparing objects shows whether another change came in between.
  let practiceSwitch: { at: number; on: boolean } | null = null

  function setLinkPreviewSwitch(on: boolean): void {
    practiceSwitch = { at: now(), on }
  }

  async function practiceAllows(): Promise<boolean> {
    const known = practiceSwitch
    if (known && now() - known.at < PREVIEW_LIMITS.switchMs) return known.on
    try {
      const settings = await readSettings()
      // A save that finished meanwhile is newer than this answer.
      if (practiceSwitch === known) setLinkPreviewSwitch(settings?.link_previews.enabled !== false)
    } catch {
      info('link_preview_switch_unread', {})
    }
    // Looks at the variable again, as it may have changed during the wait. After a failed read the
    // last known state holds, however old, and with none known previews are on.
    return practiceSwitch?.on ?? true
  }

  async function preview(url: unknown): Promise<LinkPreviewCard | null> {
    if (typeof url !== 'string' || !fetchAllowed(url, domain) || !(await practiceAllows())) return null
    const cached = cache.get(url)
    if (cached && now() - cached.at < PREVIEW_LIMITS.cacheMs) return cached.card
    // Nothing is awaited between the cache lookup and cache.set, so two requests can't both start
    // a load. The failure is caught before the promise is stored, so a null is also kept for a day
    // and the link isn't fetched again at once.
    const card = load(url).catch(failed)
    // A Map keeps the order of insertion, so without this an expired link would keep its old place
    // and be dropped too early. It also frees a slot, so that no other link has to go when the
    // cache is full.
    cache.delete(url)
    const [oldest] = cache.keys()
    if (oldest && cache.size >= PREVIEW_LIMITS.cacheEntries) cache.delete(oldest)
    cache.set(url, { at: now(), card })
    return card
  }

  async function load(url: string): Promise<LinkPreviewCard | null> {
    // The timeout starts here and covers both fetches: if the page takes 12 seconds, 3 are left
    // for the picture.
    const rules: FetchRules = {
      isAllowed: (next) => fetchAllowed(next, domain),
      connection,
      signal: AbortSignal.timeout(PREVIEW_LIMITS.totalMs),
    }
    const page = await fetchFollowing(url, PREVIEW_LIMITS.htmlBytes, 'text/html,application/xhtml+xml', rules)
    if (!page?.contentType.includes('html')) return null
    const { imageUrl, ...words } = parsePreview(page.body.toString(), page.url)
    if (!words.title && !words.description) return null
    // Has its own catch, so a failed picture costs only the picture and the card keeps its words.
    const image = imageUrl && (await loadImage(imageUrl, rules).catch(failed))
    return { url: page.url, ...words, image, via: shownHost(url) === words.host ? null : shownHost(url) }
  }

  function failed(error: unknown): null {
    info('link_preview_failed', { code: textOrNull(recordOf(error).code) })
    return null
  }

  async function open(url: unknown): Promise<void> {
    if (typeof url !== 'string' || !openableUrl(url) || (await openExternal(url)) === 'blocked')
      throw new Error('Blocked link')
  }

  return { preview, open, setLinkPreviewSwitch }
}

/**
 * Gives the picture as a data URL, so showing it takes no further request. A body of exactly
 * 1,048,576 bytes is already refused, and so is an empty one.
 */
async function loadImage(url: string, rules: FetchRules): Promise<string | null> {
  const image = await fetchFollowing(url, PREVIEW_LIMITS.imageBytes, 'image/*', rules)
  const type = image?.contentType.split(';')[0]?.trim() ?? ''
  if (!image?.body.length || image.body.length >= PREVIEW_LIMITS.imageBytes || !IMAGE_TYPES.includes(type)) return null
  return `data:${type};base64,${image.body.toString('base64')}`
}

// Strangers write these pages, so every pattern here runs in linear time.
import { shownHost } from '#shared/values/links.ts'

const LONGEST_PAGE = 200_000
/**
 * Sticky, so reading stops at the first spot that isn't an attribute, such as the tag's closing
 * bracket, and doesn't run on into the text behind it. An unquoted value is stepped over but not
 * captured, so it comes out as undefined.
 */
const ATTRIBUTE = /[\s/]*([^\s=/>]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|[^\s>]*))?/gy
const TITLE = /<title(?:\s[^<>]*)?>([^<]*)/i
const ENTITY = /&(?:#x([\da-f]+)|#(\d+)|([a-z]+));/gi
const NAMED_ENTITIES = new Map(Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }))
const PICTURE_KEYS = ['og:image:secure_url', 'og:image', 'twitter:image', 'twitter:image:src']

export function parsePreview(html: string, pageUrl: string) {
  const page = html.slice(0, LONGEST_PAGE)
  const meta = metaTags(page)
  // Empty content counts as missing here, so the next key gets its turn.
  const firstOf = (...keys: string[]) => keys.map((key) => meta.get(key)).find(Boolean)
  const picture = decode(firstOf(...PICTURE_KEYS) ?? '')
  return {
    host: shownHost(pageUrl),
    title: clean(firstOf('og:title', 'twitter:title') ?? TITLE.exec(page)?.[1], 120),
    description: clean(firstOf('og:description', 'twitter:description', 'description'), 200),
    siteName: clean(meta.get('og:site_name'), 60),
    imageUrl: picture && URL.canParse(picture, pageUrl) ? new URL(picture, pageUrl).href : null,
  }
}

/** The content of each meta tag by its property or name. The first tag with a key wins. */
function metaTags(page: string): Map<string, string> {
  const meta = new Map<string, string>()
  // Each piece starts right behind the word meta, where the sticky pattern needs its first
  // attribute. The slice drops what came before the first tag.
  for (const tag of page.split(/<meta(?=\s)/i).slice(1)) {
    const attributes = new Map<string, string | undefined>()
    for (const [, name = '', doubleQuoted, singleQuoted] of tag.matchAll(ATTRIBUTE))
      attributes.set(name.toLowerCase(), doubleQuoted ?? singleQuoted)
    const key = (attributes.get('property') ?? attributes.get('name'))?.toLowerCase()
    const content = attributes.get('content')
    if (key && content !== undefined && !meta.has(key)) meta.set(key, content)
  }
  return meta
}

function clean(text: string | undefined, longest: number): string | null {
  const words = decode(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()
  // The ellipsis counts towards the limit: 130 characters at a limit of 120 become 119 and the
  // ellipsis. Empty text gives null.
  return words.length > longest ? `${words.slice(0, longest - 1)}…` : words || null
}

function decode(text: string): string {
  // Works in a single pass, so nothing is decoded twice: an escaped ampersand followed by "lt;"
  // ends as a written entity, not as a bracket.
  return text.replace(ENTITY, (entity, hex?: string, decimal?: string, name?: string) => {
    if (name) return NAMED_ENTITIES.get(name.toLowerCase()) ?? entity
    const codePoint = hex ? Number.parseInt(hex, 16) : Number(decimal)
    // String.fromCodePoint throws above 0x10ffff, so a larger number stays as it was written,
    // while 39 becomes an apostrophe.
    return codePoint > 0 && codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : entity
  })
}

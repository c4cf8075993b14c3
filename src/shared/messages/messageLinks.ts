import { DOMAIN_LABEL, openableUrl } from '#shared/values/links.ts'

const BARE_TLDS =
  'com|org|net|edu|gov|mil|io|co|us|info|biz|me|ly|tv|app|dev|ai|health|care|clinic|dental|online|site|store|shop|tech|xyz|uk|ca|au|nz|ie|eu|de|fr'
const REST = `[^\\s<>"'“”‘’]`

const WRITTEN_ADDRESS = `(?<!\\w)(?:https?://|www\\.)${REST}+`
const BARE_DOMAIN = `(?<![@\\w./-])(?:${DOMAIN_LABEL}\\.)+(?:${BARE_TLDS})(?![a-z0-9-])(?:[/?#]${REST}*)?`
const MESSAGE_LINK_RE = new RegExp(`${WRITTEN_ADDRESS}|${BARE_DOMAIN}`, 'gi')

// A sentence ends after the link, not in it.
const MESSAGE_LINK_TRAILING = new Set(`.,;:!?)]}"'’”`)

export type MessagePiece = { kind: 'text'; text: string } | { kind: 'link'; text: string; url: string }

/** The scheme and host in lower case, the rest as written. */
function lowerHost(link: string): string {
  return link.replace(/^(https?:\/\/)?[^/?#\s]+/i, (head) => head.toLowerCase())
}

/** All of a message, cut where links begin and end. What follows the first `mostLinks` links stays plain. */
export function splitLinks(text: string, mostLinks = Infinity): MessagePiece[] {
  const pieces: MessagePiece[] = []
  let from = 0
  let links = 0
  for (const match of text.matchAll(MESSAGE_LINK_RE)) {
    const link = withoutTrailing(match[0])
    const url = lowerHost(/^https?:\/\//i.test(link) ? link : `https://${link}`)
    if (!openableUrl(url)) continue
    if (match.index > from) pieces.push({ kind: 'text', text: text.slice(from, match.index) })
    pieces.push({ kind: 'link', text: lowerHost(link), url })
    from = match.index + link.length
    if (++links >= mostLinks) break
  }
  if (from < text.length) pieces.push({ kind: 'text', text: text.slice(from) })
  return pieces
}

// Scans from the end: a pattern anchored there takes quadratic time on a long run of brackets.
function withoutTrailing(candidate: string): string {
  let end = candidate.length
  while (MESSAGE_LINK_TRAILING.has(candidate.charAt(end - 1))) end -= 1
  const kept = candidate.slice(0, end)
  return candidate.slice(end) === ')' && kept.includes('(') ? candidate : kept
}

export function firstLink(text: string): string | null {
  return splitLinks(text, 1).find((piece) => piece.kind === 'link')?.url ?? null
}

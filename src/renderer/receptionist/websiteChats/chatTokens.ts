// Strangers write these texts, and the page that shows them also carries the calls: every step takes linear time.
import { webLink } from '#shared/values/links.ts'

export type InlineToken =
  | { kind: 'text'; text: string }
  | { kind: 'link'; text: string; url: string }
  | { kind: 'strong' | 'em'; children: InlineToken[] }

export type ChatToken = InlineToken | { kind: 'lineBreak' } | { kind: 'list'; items: InlineToken[][] }

type Link = Extract<InlineToken, { kind: 'link' }>

const MAX_CHAT_CHARS = 10_000
/** Stands for a link while emphasis is looked for, so that an address is never cut. */
const SENTINEL = '\uE000'
const MAX_DEPTH = 4
const LINK = /https?:\/\/[^\s<>"]+/gi
const TRAILING = new Set(".,;:!?'*_")
const LIST_LINE = /^(?:[-•]|\d+\.)\s+(.+)$/s

/** Without the punctuation of the sentence around it, and without a bracket that was opened before it. */
function trimmedLink(candidate: string): string {
  let extra = 0
  for (const char of candidate) extra += char === ')' ? 1 : char === '(' ? -1 : 0
  let end = candidate.length
  for (;;) {
    const last = candidate.charAt(end - 1)
    if (last === ')' && extra > 0) extra -= 1
    else if (!TRAILING.has(last)) return candidate.slice(0, end)
    end -= 1
  }
}

/** The line with a sentinel in place of each link, and the links in reading order. */
function takeLinks(line: string): { text: string; links: Link[] } {
  const links: Link[] = []
  let text = ''
  let from = 0
  for (const { 0: candidate, index } of line.matchAll(LINK)) {
    const link = trimmedLink(candidate)
    const url = webLink(link, { http: true })?.href
    text += line.slice(from, index) + (url ? SENTINEL : link)
    if (url) links.push({ kind: 'link', text: link, url })
    from = index + link.length
  }
  return { text: text + line.slice(from), links }
}

interface Match {
  kind: 'strong' | 'em'
  at: number
  /** Where the text between the markers begins and ends. */
  from: number
  to: number
  end: number
}

/** Finds the first match that begins at `from` or later. */
type Finder = (from: number) => Match | null

/** Asked for growing positions only, it looks at each part of the text once. */
function remembering(find: Finder): Finder {
  let last: Match | null | undefined
  return (from) => (last === null || (last && last.at >= from) ? last : (last = find(from)))
}

const bold = (text: string, marker: string): Finder =>
  remembering((from) => {
    const at = text.indexOf(marker, from)
    const to = at < 0 ? -1 : text.indexOf(marker, at + marker.length + 1)
    return to < 0 ? null : { kind: 'strong', at, from: at + marker.length, to, end: to + marker.length }
  })

const isWord = (char: string) => /\w/.test(char)

function italic(text: string, marker: string): Finder {
  function matchAt(at: number): Match | null {
    const to = text.indexOf(marker, at + 1)
    const isWhole = to > at + 1 && !isWord(text.charAt(to + 1))
    return isWhole ? { kind: 'em', at, from: at + 1, to, end: to + 1 } : null
  }
  const later = remembering((from) => {
    for (let at = text.indexOf(marker, from); at >= 0; at = text.indexOf(marker, at + 1)) {
      const match = isWord(text.charAt(at - 1)) ? null : matchAt(at)
      if (match) return match
    }
    return null
  })
  // What was read before `from` no longer counts as a neighbour.
  return (from) => (text.charAt(from) === marker && matchAt(from)) || later(from)
}

function parseInline(text: string, links: Iterator<Link>, depth = 0): InlineToken[] {
  const tokens: InlineToken[] = []
  function addPlain(plain: string) {
    for (const [index, part] of plain.split(SENTINEL).entries()) {
      const link = index > 0 && links.next().value
      if (link) tokens.push(link)
      if (part) tokens.push({ kind: 'text', text: part })
    }
  }

  const finders = depth < MAX_DEPTH ? [bold(text, '**'), bold(text, '__'), italic(text, '*'), italic(text, '_')] : []
  let done = 0
  for (;;) {
    let first: Match | null = null
    for (const find of finders) {
      const match = find(done)
      if (match && (!first || match.at < first.at)) first = match
    }
    if (!first) break
    addPlain(text.slice(done, first.at))
    tokens.push({ kind: first.kind, children: parseInline(text.slice(first.from, first.to), links, depth + 1) })
    done = first.end
  }
  addPlain(text.slice(done))
  return tokens
}

function inline(line: string): InlineToken[] {
  const { text, links } = takeLinks(line)
  return parseInline(text, links.values())
}

/** A message of the website chat: links, bold, italic, lists and line breaks. Everything else shows as typed. */
export function chatTokens(written: string): ChatToken[] {
  const text = written.replaceAll(/\r\n?/g, '\n')
  const shown = text.length > MAX_CHAT_CHARS ? `${text.slice(0, MAX_CHAT_CHARS)}…` : text
  const tokens: ChatToken[] = []
  let previous: 'list' | 'plain' | null = null
  for (const line of shown.replaceAll(SENTINEL, '\uFFFD').split('\n')) {
    const item = LIST_LINE.exec(line)?.[1]
    const last = tokens.at(-1)
    if (item === undefined) {
      if (previous === 'plain') tokens.push({ kind: 'lineBreak' })
      tokens.push(...inline(line))
    } else if (previous === 'list' && last?.kind === 'list') last.items.push(inline(item))
    else tokens.push({ kind: 'list', items: [inline(item)] })
    previous = item === undefined ? 'plain' : 'list'
  }
  return tokens
}

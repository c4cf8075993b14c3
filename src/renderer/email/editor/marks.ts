// The words of a block as one plain text with marks, which people type, and back. Both directions are exact inverses.
import {
  BLOCK_FIELDS,
  BLOCK_LINK_FIELDS,
  BLOCK_SPEC_LIMITS,
  isSafeLinkUrl,
  LINK_ERROR,
  type BlockField,
  type BlockLink,
  type LabelRun,
  type RichRun,
} from '#shared/email/email.ts'
import { oneOf } from '#shared/values/read.ts'

/** "rich" for headings and text. "label" for buttons and secure messages, which hold only words and fields. */
export type MarksMode = 'rich' | 'label'
/**
 * Ties the runs to the mode, so that a caller who reads a label gets runs without links in their
 * type.
 */
type RunOf<Mode extends MarksMode> = Mode extends 'rich' ? RichRun : LabelRun
export type MarksResult<Mode extends MarksMode> = { ok: true; runs: RunOf<Mode>[] } | { ok: false; error: string }

const escape = (text: string, characters: RegExp) => text.replace(characters, String.raw`\$&`)
/**
 * Escapes just what the reader would take for a mark in this mode. The backslash is among them in
 * both modes, or it would swallow the character after it.
 */
const escText = (text: string, mode: MarksMode) => escape(text, mode === 'rich' ? /[\\*[\]{}]/g : /[\\{}]/g)
export const escTarget = (address: string) => escape(address, /[\\)]/g)

/**
 * The bar is written even before an empty fallback. A } in the fallback is escaped, because two of
 * them would close the field.
 */
export const fieldMarks = (name: BlockField, fallback: string): string => `{{${name}|${escape(fallback, /[\\|}]/g)}}}`

const targetOf = (link: BlockLink) => (link.kind === 'field' ? link.name : escTarget(link.url))

export function runsToMarks(runs: readonly RichRun[], mode: MarksMode = 'rich'): string {
  let text = ''
  let state = { bold: false, italic: false }
  // Writes marks only where the style changes. Bold "a" followed by bold italic "b" becomes
  // **a*b***: two stars open bold, one opens italic, three close both.
  function setStyle(bold: boolean, italic: boolean) {
    text += (bold === state.bold ? '' : '**') + (italic === state.italic ? '' : '*')
    state = { bold, italic }
  }
  for (const run of runs) {
    if (run.t === 'text') {
      if (mode === 'rich') setStyle(run.bold ?? false, run.italic ?? false)
      text += escText(run.value, mode)
    } else {
      // Fields and links carry no style, so open marks are closed before them. In a label nothing
      // was opened, and this writes nothing.
      setStyle(false, false)
      text +=
        run.t === 'field'
          ? fieldMarks(run.name, run.fallback)
          : `[${escText(run.value, 'rich')}](${targetOf(run.href)})`
    }
  }
  // Closes what the last run left open.
  setStyle(false, false)
  return text
}

interface Found {
  /** With its escapes read. */
  inside: string
  /**
   * The index just after the closing mark, where reading goes on.
   */
  end: number
}

/** What stands before the next `close`. An escaped character is part of the words, never of a mark. */
function upTo(text: string, start: number, close: string): Found | null {
  let inside = ''
  for (let at = start; at < text.length; at++) {
    // The character after a backslash is taken unseen, so an escaped bracket or brace can't be the
    // start of `close`.
    if (text[at] === '\\' && at + 1 < text.length) inside += text[++at]
    else if (text.startsWith(close, at)) return { inside, end: at + close.length }
    else inside += text[at]
  }
  return null
}

/**
 * Marks that the person can put right. The message is shown as it stands, so it is written for
 * them.
 */
class Refused extends Error {}

function fieldRun(inside: string): Extract<RichRun, { t: 'field' }> {
  // The escapes are read already, so only the first bar divides; later ones belong to the
  // fallback. "first_name|a|b" gives the fallback "a|b", and no bar at all gives an empty one.
  const bar = inside.indexOf('|')
  const name = oneOf(BLOCK_FIELDS, (bar < 0 ? inside : inside.slice(0, bar)).trim())
  const fallback = bar < 0 ? '' : inside.slice(bar + 1)
  if (!name) throw new Refused('That field isn’t one Kivo knows. Use Insert a field.')
  if (fallback.length > BLOCK_SPEC_LIMITS.fallbackChars) {
    throw new Refused('A field’s fallback can be up to 40 characters.')
  }
  return { t: 'field', name, fallback }
}

function linkRun(words: string, target: Found | null): Extract<RichRun, { t: 'link' }> {
  if (!target) throw new Refused('A link needs closing with ).')
  if (!words) throw new Refused('A link needs words to click.')
  // A target that is exactly the name of a link field becomes that field; anything else must pass
  // as a web address.
  const field = oneOf(BLOCK_LINK_FIELDS, target.inside)
  if (field) return { t: 'link', value: words, href: { kind: 'field', name: field } }
  if (!isSafeLinkUrl(target.inside)) throw new Refused(LINK_ERROR)
  return { t: 'link', value: words, href: { kind: 'url', url: target.inside } }
}

function read(text: string, mode: MarksMode): RichRun[] {
  const runs: RichRun[] = []
  let words = ''
  let bold = false
  let italic = false

  // Turns the words gathered so far into a run. It has to happen before bold or italic changes, or
  // the words would take the style that comes after them.
  function flush() {
    if (!words) return
    const last = runs.at(-1)
    if (last?.t === 'text' && !!last.bold === bold && !!last.italic === italic) last.value += words
    else runs.push({ t: 'text', value: words, ...(bold && { bold }), ...(italic && { italic }) })
    words = ''
  }
  function add(run: RichRun) {
    flush()
    runs.push(run)
  }

  let at = 0
  while (at < text.length) {
    const character = text[at]
    // Comes before all marks, so an escaped character can't open one. A lone backslash at the very
    // end is kept as a word.
    if (character === '\\' && at + 1 < text.length) {
      words += text[at + 1]
      at += 2
      continue
    }
    if (text.startsWith('{{', at)) {
      const field = upTo(text, at + 2, '}}')
      if (!field) throw new Refused('A field needs closing with }}.')
      add(fieldRun(field.inside))
      at = field.end
      continue
    }
    if (mode === 'rich' && character === '*') {
      // Four characters are enough to tell one, two or three stars from too many.
      const stars = /^\*+/.exec(text.slice(at, at + 4))?.[0].length ?? 0
      if (stars > 3) throw new Refused('Use ** for bold and * for italic.')
      flush()
      // One star switches italic, two switch bold, three switch both. A style that is never closed
      // holds to the end of the text.
      if (stars !== 2) italic = !italic
      if (stars !== 1) bold = !bold
      at += stars
      continue
    }
    // A [ with no ]( anywhere after it is an ordinary character, so "[note]" stays as typed.
    const link = mode === 'rich' && character === '[' ? upTo(text, at + 1, '](') : null
    if (link) {
      const target = upTo(text, link.end, ')')
      add(linkRun(link.inside, target))
      // Without a target linkRun has thrown already, so the second value is never used.
      at = target?.end ?? text.length
      continue
    }
    words += character
    at++
  }
  flush()
  return runs
}

export function parseMarks<Mode extends MarksMode>(text: string, mode: Mode): MarksResult<Mode> {
  try {
    // In "label" mode only words and fields are read.
    return { ok: true, runs: read(text, mode) as RunOf<Mode>[] }
  } catch (error) {
    // Anything else is a fault in the program and must not be shown as a typing mistake.
    if (error instanceof Refused) return { ok: false, error: error.message }
    throw error
  }
}

/** For words that must be kept although their marks can't be read: then the text as it stands. */
export function runsOrWords<Mode extends MarksMode>(text: string, mode: Mode): RunOf<Mode>[] {
  const read = parseMarks(text, mode)
  return read.ok ? read.runs : [{ t: 'text', value: text } as RunOf<Mode>]
}

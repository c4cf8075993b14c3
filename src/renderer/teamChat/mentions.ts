interface Named {
  id: string
  name: string
}

export interface MentionRun {
  text: string
  mention: boolean
}

/** The first name, with any title before it: "@Dr." alone would mention everyone who has one. */
function shortName(name: string): string {
  const words = name.trim().split(/\s+/)
  return words.slice(0, words.findIndex((word) => !word.endsWith('.')) + 1).join(' ')
}

const handlesOf = (name: string): string[] => [name, shortName(name)].filter(Boolean)

const escaped = (text: string): string => text.replaceAll(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`)

/** "@" and a handle, at the start or after a space or "(", and not followed by more of a word. */
function patternOf(names: readonly string[]): RegExp | null {
  const handles = names.flatMap(handlesOf).toSorted((one, other) => other.length - one.length)
  return handles.length > 0
    ? new RegExp(String.raw`(?<=^|[\s(])@(?:${handles.map(escaped).join('|')})(?![a-z0-9])`, 'giu')
    : null
}

/** The body in pieces, each mention apart. */
export function mentionRuns(body: string, names: readonly string[]): MentionRun[] {
  const pattern = patternOf(names)
  const runs: MentionRun[] = []
  let end = 0
  for (const { index, 0: text } of pattern ? body.matchAll(pattern) : []) {
    if (index > end) runs.push({ text: body.slice(end, index), mention: false })
    runs.push({ text, mention: true })
    end = index + text.length
  }
  if (end < body.length) runs.push({ text: body.slice(end), mention: false })
  return runs
}

/** Everyone whom the body mentions. People who share a first name are all meant by it. */
export const mentionsIn = (body: string, people: readonly Named[]): string[] =>
  people
    .toSorted((one, other) => other.name.length - one.name.length)
    .filter(({ name }) => patternOf([name])?.test(body))
    .map(({ id }) => id)

const UNFINISHED = /(?<=^|\s)@\w*$/

/** The text ends with "@" and perhaps the beginning of a name. */
export const endsWithMention = (text: string): boolean => UNFINISHED.test(text)

/** Puts the person's first name in place of an unfinished mention, or at the end. */
export function insertMention(text: string, name: string): string {
  const before = text.replace(UNFINISHED, '')
  const space = before && !/\s$/.test(before) ? ' ' : ''
  return `${before}${space}@${handlesOf(name).at(-1) ?? name} `
}

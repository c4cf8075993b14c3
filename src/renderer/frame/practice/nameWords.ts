const ENTITY = ['LLC', 'PLLC', 'PC', 'PA', 'INC', 'LTD', 'CORP', 'LLP', 'CO']
const CREDENTIALS = 'PHD PSYD MD DO DDS DC LCSW LPC LMFT LMHC NP PAC RN MSW MA MS'.split(' ')
const DROPPED_AT_END = [...ENTITY, ...CREDENTIALS]

/** Plain capitals, as far as letters with accents allow. */
export const withoutAccents = (text: string) => text.normalize('NFKD').replace(/[\u0300-\u036F]/g, '')

/** The words that a name is known by, without "LLC" or "PhD" at its end. */
export function nameWords(name: string): string[] {
  const words = withoutAccents(name)
    .toUpperCase()
    .replace(/&/g, ' AND ')
    .replace(/['’.]/g, '')
    .split(/[^A-Z0-9]+/)
    .filter(Boolean)
  while (words.length > 1 && DROPPED_AT_END.includes(words.at(-1) ?? '')) words.pop()
  return words
}

function firstLetters(name: string): string {
  const [first = '?', second] = nameWords(name)
  return second ? first.charAt(0) + second.charAt(0) : first.slice(0, 2)
}

/** Two letters for a practice, told apart from the others' where one more letter can. */
export function practiceInitials(name: string, otherNames: readonly string[]): string {
  const own = firstLetters(name)
  const taken = otherNames.some((other) => firstLetters(other) === own)
  return taken ? (nameWords(name)[0] ?? '?').slice(0, 2) : own
}

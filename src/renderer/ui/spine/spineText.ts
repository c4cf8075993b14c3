import { timeLabel } from '#shared/time/day.ts'

/** The clock time in the two parts that a row shows: the second one in smaller letters. */
export function spineTime(date: Date): { time: string; ampm: string } {
  const [time = '', ampm = ''] = timeLabel(date.getTime()).split(' ')
  return { time, ampm }
}

export const numberRuns = (text: string): { text: string; digits: boolean }[] =>
  (text.match(/\d+|\D+/g) ?? []).map((run) => ({ text: run, digits: /\d/.test(run) }))

/** Puts the service's sentences about its AI receptionist into Kivo's own voice. */
export const kivoWords = (sentence: string): string =>
  sentence
    .replace(/\bThe AI receptionist flagged\b/g, 'Kivo flagged')
    .replace(/\b[Aa]nswered by the AI receptionist\b/g, 'Kivo answered')
    .replace(/\b(?:[Tt]he )?AI receptionist answers( every call)?/g, 'Kivo answers$1 (AI receptionist)')
    .replace(/\bgo to the AI receptionist\b/g, 'go to Kivo (AI receptionist)')

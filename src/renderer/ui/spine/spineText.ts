export function spineTime(date: Date): { time: string; ampm: 'am' | 'pm' } {
  const hour = date.getHours()
  const minutes = String(date.getMinutes()).padStart(2, '0')
  return { time: `${hour % 12 || 12}:${minutes}`, ampm: hour < 12 ? 'am' : 'pm' }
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

// Whether a text answers a client, or only promises that somebody will. No list of phrases holds every way to say either, so
// Kivo compares a text with typical replies of both kinds: each word, and each pair of words, speaks for the kind that it is
// found in more often. To teach Kivo a wording, add a few replies with it to the file that they belong in. After a promise, the
// client stays on Today until the answer, a talk or "Done".
import answers from './answers.txt?raw'
import promises from './promises.txt?raw'

/** Each word, and each with the one before it. A line's end is a word, too, and so is any number. */
function wordsOf(text: string): string[] {
  const plain = `\n${text}\n`
    .toLowerCase()
    .replaceAll('’', "'")
    .replaceAll(/\d[\d:]*/g, '#')
  const words = plain.match(/[\p{L}']+|[#?!.,:\n]/gu) ?? []
  return [...words, ...words.slice(1).map((word, index) => `${words[index]} ${word}`)]
}

function countWords(replies: string): Map<string, number> {
  const count = new Map<string, number>()
  for (const word of wordsOf(replies)) count.set(word, (count.get(word) ?? 0) + 1)
  return count
}

/** In doubt, a text answers: a picture without words, or "👍", promises nothing. */
const DOUBT = 0.5

let typical: { promised: Map<string, number>; answered: Map<string, number> } | undefined

/** "I'll call you tonight", "I tried to reach you", "I told Dana", or "Sam is back on Monday and will find you a time". */
export function putsOff(body: string): boolean {
  typical ??= { promised: countWords(promises), answered: countWords(answers) }
  const { promised, answered } = typical
  const weights = wordsOf(body).map((word) =>
    Math.log(((promised.get(word) ?? 0) + 1) / ((answered.get(word) ?? 0) + 1)),
  )
  return weights.reduce((sum, weight) => sum + weight, 0) > DOUBT
}

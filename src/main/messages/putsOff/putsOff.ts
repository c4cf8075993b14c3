// Whether a text answers a client, or only promises that somebody will. No list of phrases holds every way to say either, so
// Kivo compares a text with typical replies of both kinds: one word, or two or three in a row, speak for the kind that they are
// found in more often. To teach Kivo a wording, add a few replies with it to the file that they belong in. After a promise, the
// client stays on Today until the answer, a talk or "Done".
import { MINUTE_MS } from '#shared/time/day.ts'

import answers from './answers.txt?raw'
import promises from './promises.txt?raw'

/** Takes each word, alone and with the one or two before it. A line's end is a word, too, and so is any number. */
function eachWord(text: string, take: (word: string) => void): void {
  const plain = `\n${text}\n`
    .toLowerCase()
    .replaceAll('’', "'")
    .replaceAll(/\d[\d:]*/g, '#')
  let before = ''
  let pair = ''
  for (const word of plain.match(/[\p{L}']+|[#?!.,:\n]/gu) ?? []) {
    take(word)
    take(`${before} ${word}`)
    take(`${pair} ${word}`)
    pair = `${before} ${word}`
    before = word
  }
}

function countWords(replies: string): Map<string, number> {
  const count = new Map<string, number>()
  eachWord(replies, (word) => count.set(word, (count.get(word) ?? 0) + 1))
  return count
}

let typical: { promised: Map<string, number>; answered: Map<string, number>; ratio: number } | undefined

function learn() {
  const [promised, answered] = [countWords(promises), countWords(answers)]
  const linesOf = (words: Map<string, number>) => words.get('\n') ?? 1
  return { promised, answered, ratio: linesOf(promised) / linesOf(answered) }
}

/** How much a text looks like a promise; below 0 for an answer. */
function weigh(text: string): number {
  typical ??= learn()
  const { promised, answered, ratio } = typical
  let weight = 0
  eachWord(text, (word) => {
    weight += Math.log(((promised.get(word) ?? 0) + 0.5) / ((answered.get(word) ?? 0) * ratio + 0.5))
  })
  return weight
}

/** What goes out within this time is one answer: "I’m so sorry to hear that", and then "I’ll call you at 6". */
export const ONE_ANSWER_MS = 5 * MINUTE_MS

/** In doubt, a text answers: a picture without words, or "👍", promises nothing. */
const DOUBT = 1

/** A sentence this clear stays a promise beside "See you Thursday!". "I'll let her know" after an answer is less clear. */
const CLEAR = 11

/** Whom to turn to in danger is said with a promise as well as with an answer. */
const HOTLINE = /\b(?:911|988)\b/

/** "I'll call you tonight", "I tried to reach you", "I told Dana", or "Sam is back on Monday and will find you a time". */
export function putsOff(body: string): boolean {
  const sentences = body.split(/(?<=[.!?])\s+/).filter((one) => !HOTLINE.test(one) || weigh(one) > 0)
  return sentences.some((one) => weigh(one) > CLEAR) || weigh(sentences.join(' ')) > DOUBT
}

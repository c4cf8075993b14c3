import { needsOfEach, type Leaver, type Need, type NeedSource, type Removable } from '#renderer/data/needs/removable.ts'
import { leadsTo, lostLink } from '#renderer/data/reading/lostLink.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { keyStaysWithout } from '#renderer/lineDialogs/people/whoStays.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { forwardNumbers } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'
import { firstName, possessive } from '#shared/values/words.ts'

import { givesNumber, nameOfLine, namesHours, saysName } from './lineWords.ts'

const pathOf = ({ id }: ServerLine) => `/lines/${encodeURIComponent(id)}`

/** Lines whose texts and voicemails nobody could open without the devices of the one who leaves. */
async function linesLostWith(userId: string, first: string, lines: readonly ServerLine[]): Promise<Need[]> {
  const theirs = lines.filter(({ members }) => listOf(members).some((one) => recordOf(one).user_id === userId))
  return needsOfEach(theirs, async (line) => {
    if (await keyStaysWithout(line.id, [userId])) return null
    return {
      text: `Only ${first} can open the texts and voicemails that came in on “${nameOfLine(line)}”, and see who has booked there. To keep this, choose who answers it before you remove ${first}, while Kivo is open on ${first}’s computer.`,
      path: pathOf(line),
    }
  })
}

/** Nothing says whose phone an outside number is, and it often is the phone of whoever is on call. */
function forwardedOutside(first: string, lines: readonly ServerLine[]): Need[] {
  return lines.flatMap((line) => {
    const numbers = forwardNumbers(line, Date.now()).flatMap((number) =>
      number && !lines.some(({ telnyx_number }) => samePhone(telnyx_number, number)) ? formatPhone(number) : [],
    )
    return [...new Set(numbers)].map((number) => ({
      text: `${nameOfLine(line)} forwards calls to ${number}. Check that this isn’t ${possessive(first)} phone.`,
      path: pathOf(line),
    }))
  })
}

/** Lines whose automatic texts lead there. */
async function textsLinkingTo(thing: Removable): Promise<Need[]> {
  const link = await lostLink(thing)
  if (!link) return []
  const { lineControls, lines } = window.kivo
  return needsOfEach(await lineControls.all(), async (line) => {
    const texts = await Promise.all([lines.getAutoReply(line.id), lines.getMissedCallText(line.id)])
    return (
      leadsTo(texts, link.address) && {
        text: `The automatic texts of ${nameOfLine(line)} hold ${link.words}.`,
        path: pathOf(line),
      }
    )
  })
}

/** The words of the automatic texts that a line sends. */
async function automaticTexts({ id }: ServerLine): Promise<string[]> {
  const { lines } = window.kivo
  const [rules, missed] = await Promise.all([lines.getAutoReply(id), lines.getMissedCallText(id)])
  const { enabled, acknowledgment, after_hours, custom_rules } = recordOf(rules)
  const replies = enabled === true ? [acknowledgment, after_hours, ...listOf(custom_rules)] : []
  return [...replies, missed].map(recordOf).flatMap((one) => (one.enabled === true ? textOf(one.message) : []))
}

/** A schedule of its own, which the line-only build gives this reply, knows nothing of the practice's closed days. */
async function replyOnOtherHours(line: ServerLine): Promise<Need | null> {
  const { lines } = window.kivo
  const read = async () => recordOf(await lines.getAutoReply(line.id))
  const follow = (rules: Record<string, unknown>) => ({
    ...rules,
    after_hours: { ...recordOf(rules.after_hours), schedule: [] },
  })
  const { enabled, after_hours } = await read()
  const closed = recordOf(after_hours)
  if (enabled !== true || closed.enabled !== true || listOf(closed.schedule).length === 0) return null
  return {
    text: `The after-hours reply of ${nameOfLine(line)} doesn’t follow these hours: it has a schedule of its own.`,
    fix: {
      label: 'Use these hours',
      run: async () => lines.updateAutoReply(line.id, await changeNewest(read, follow)),
    },
  }
}

/** Automatic texts and greetings may name in words what changes. The words stay as they are. */
async function inWords(
  lines: readonly ServerLine[],
  fits: (words: string) => boolean,
  problem: string,
): Promise<Need[]> {
  const ofLines = lines.map(async (line) => {
    const texts = (await automaticTexts(line)).map((words) => ({ what: 'An automatic text', words }))
    return [...texts, { what: 'The voicemail greeting', words: textOf(line.voicemail_greeting) }]
      .filter(({ words }) => fits(words))
      .map(({ what, words }) => ({
        text: `${what} of ${nameOfLine(line)} ${problem}: “${words}”`,
        path: pathOf(line),
        isWording: true,
      }))
  })
  return (await Promise.all(ofLines)).flat()
}

async function colleagueNeeds({ id, name }: Leaver): Promise<Need[]> {
  const first = firstName(name) ?? name
  const lines = await window.kivo.lineControls.all()
  // The greetings are looked through with the AI receptionist's. What can't be read must not hide the graver needs below.
  const texts = lines.map(async (line) => {
    const words = await automaticTexts(line).catch(() => null)
    const sentences = words
      ? words
          .filter((one) => saysName(one, first))
          .map((one) => `Clients of ${nameOfLine(line)} still get the text “${one}”`)
      : [`Kivo couldn’t read the automatic texts of ${nameOfLine(line)}. Check that none names ${first}.`]
    return sentences.map((text) => ({ text, path: pathOf(line), isWording: true }))
  })
  return [
    ...forwardedOutside(first, lines),
    ...(await linesLostWith(id, first, lines)),
    ...(await Promise.all(texts)).flat(),
  ]
}

/** Lines whose callers would reach a number that is no longer the practice's. */
export const lineNeeds: NeedSource = async (thing) => {
  if (thing.kind === 'colleague') return colleagueNeeds(thing)
  if (thing.kind === 'practiceHours') {
    const lines = await window.kivo.lineControls.all()
    const named = await inWords(lines, namesHours, 'names hours. Check that they’re still right')
    return [...(await needsOfEach(lines, replyOnOtherHours)), ...named]
  }
  if (['form', 'packet', 'formLink'].includes(thing.kind)) return textsLinkingTo(thing)
  if (thing.kind !== 'line' && thing.kind !== 'formerMobile') return []
  const lines = await window.kivo.lineControls.all()
  const isLine = thing.kind === 'line'
  const number = isLine ? lines.find(({ id }) => id === thing.id)?.telnyx_number : thing.id
  const others = lines.filter(({ id }) => id !== thing.id)
  const forwarding = await needsOfEach(others, async (line) =>
    forwardNumbers(line, Date.now()).some((one) => samePhone(one, number))
      ? {
          text: `${nameOfLine(line)} ${isLine ? 'forwards calls to it' : `still forwards calls to ${formatPhone(thing.id)}`}.`,
          path: pathOf(line),
        }
      : null,
  )
  const named = number ? await inWords(others, (words) => givesNumber(words, number), 'gives this number') : []
  return [...forwarding, ...named]
}

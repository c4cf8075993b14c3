/*
 * Finds what on the practice's lines needs attention before a colleague, line, former mobile, form
 * or packet is removed, and gives each finding as text with the path of its line. The checks look
 * at who can still open a line's texts, where its calls are forwarded, and which numbers or links
 * its texts and greeting hold. A failed read of the lines or their automatic texts isn't caught
 * here: it rejects, so it can't pass for an empty list.
 */
import { needsOfEach, type Need, type NeedsByKind } from '#renderer/data/needs/removable.ts'
import { leadsTo, lostLink, type LinkedThing } from '#renderer/data/reading/lostLink.ts'
import { keyStaysWithout } from '#renderer/lineDialogs/people/whoStays.ts'
import { numbersArrivingFor } from '#renderer/porting/portingNeeds.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { forwardNumbers } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'
import { firstName, possessive } from '#shared/values/words.ts'

import { givesNumber, nameOfLine } from './lineWords.ts'

const pathOf = ({ id }: ServerLine) => `/lines/${encodeURIComponent(id)}`

/** Lines whose texts and voicemails nobody could open without the devices of the one who leaves. */
async function linesLostWith(userId: string, first: string, lines: readonly ServerLine[]): Promise<Need[]> {
  const theirs = lines.filter(({ members }) => listOf(members).some((one) => recordOf(one).user_id === userId))
  return needsOfEach(theirs, async (line) => {
    // Asked for each line as if the person had already left. If somebody else keeps the key, null
    // leaves the line out.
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
    // Drops empty entries and numbers of the practice's own lines. If one line forwards to another
    // line's number, that is nobody's private phone.
    const numbers = forwardNumbers(line, Date.now()).flatMap((number) =>
      number && !lines.some(({ telnyx_number }) => samePhone(telnyx_number, number)) ? formatPhone(number) : [],
    )
    // Two settings of a line can forward to the same number. Once formatted they are equal
    // strings, so the Set names the number once for that line.
    return [...new Set(numbers)].map((number) => ({
      text: `${nameOfLine(line)} forwards calls to ${number}. Check that this isn’t ${possessive(first)} phone.`,
      path: pathOf(line),
    }))
  })
}

/** The words of a line's automatic texts, whether they are on or off. */
async function automaticTexts({ id }: ServerLine): Promise<string[]> {
  const { lines } = window.kivo
  const [rules, missed] = await Promise.all([lines.getAutoReply(id), lines.getMissedCallText(id)])
  const { acknowledgment, after_hours, out_of_office, custom_rules } = recordOf(rules)
  return [acknowledgment, after_hours, out_of_office, ...listOf(custom_rules), missed].map((text) =>
    textOf(recordOf(text).message),
  )
}

/** Lines that tell clients a number or a link in words. */
async function inWords(lines: readonly ServerLine[], fits: (words: string) => boolean, what: string): Promise<Need[]> {
  // Gives at most two needs for a line, one for all its automatic texts together and one for the
  // greeting. A check that doesn't fit leaves false, which flatMap drops.
  const ofLines = lines.map(async (line) => {
    const texts = await automaticTexts(line)
    return [
      texts.some(fits) && `The automatic texts of ${nameOfLine(line)} hold ${what}.`,
      fits(textOf(line.voicemail_greeting)) && `The voicemail greeting of ${nameOfLine(line)} gives ${what}.`,
    ].flatMap((text) => (text ? { text, path: pathOf(line), isWording: true } : []))
  })
  return (await Promise.all(ofLines)).flat()
}

async function linkNeeds(thing: LinkedThing): Promise<Need[]> {
  const link = await lostLink(thing)
  // Without a link from lostLink there is nothing to look for, and the lines aren't even read.
  return link ? inWords(await window.kivo.lineControls.all(), (words) => leadsTo(words, link.address), link.words) : []
}

/** Lines whose callers would reach a number that is no longer the practice's, or are told to call it. */
async function numberNeeds(
  number: string | undefined,
  lines: readonly ServerLine[],
  forwards: string,
): Promise<Need[]> {
  // There is no number when the id given to the line entry isn't in the list, and then nothing can
  // lead to it.
  if (!number) return []
  const forwarding = lines
    .filter((line) => forwardNumbers(line, Date.now()).some((one) => samePhone(one, number)))
    .map((line) => ({ text: `${nameOfLine(line)} ${forwards}.`, path: pathOf(line) }))
  // A line that both forwards to the number and names it in words appears once for each.
  return [...forwarding, ...(await inWords(lines, (words) => givesNumber(words, number), 'this number'))]
}

export const lineNeeds: NeedsByKind = {
  async colleague(leaver) {
    const first = firstName(leaver.name) ?? leaver.name
    const lines = await window.kivo.lineControls.all()
    // Both checks are started before either is awaited, so they run side by side.
    const needs = [linesLostWith(leaver.id, first, lines), numbersArrivingFor(leaver)]
    return [...forwardedOutside(first, lines), ...(await Promise.all(needs)).flat()]
  },
  async line({ id }) {
    const lines = await window.kivo.lineControls.all()
    const number = lines.find((line) => line.id === id)?.telnyx_number
    // The line to be removed is left out, since its own forwards and texts go with it.
    return numberNeeds(
      number,
      lines.filter((line) => line.id !== id),
      'forwards calls to it',
    )
  },
  // Here the id is the phone number itself and not the id of a line, so every line is checked.
  formerMobile: async ({ id: number }) =>
    numberNeeds(number, await window.kivo.lineControls.all(), `still forwards calls to ${formatPhone(number)}`),
  form: linkNeeds,
  packet: linkNeeds,
  formLink: linkNeeds,
}

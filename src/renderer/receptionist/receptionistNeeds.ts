/*
 * Finds what in the receptionist's settings would still lead to a line, colleague, form, link or
 * old mobile number that is going away, and words each finding as a `Need`. `receptionistNeeds`
 * picks the searches by the kind of thing, runs them over the lines, the website chat and the
 * practice's answers, and flattens the results into one list. Some needs can also hand over to a
 * successor. That step reads the settings again before it changes them, so it doesn't rest on the
 * copy that the text was made from.
 */
import {
  needsOfEach,
  type Leaver,
  type Need,
  type NeedsByKind,
  type Successor,
} from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { leadsTo, lostLink, type LinkedThing } from '#renderer/data/reading/lostLink.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { givesNumber, nameOfLine } from '#renderer/lines/lineWords.ts'
import { ringsOnCall, type OnCallContact } from '#shared/calls/crisis.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { textOf, textsIn } from '#shared/values/read.ts'
import { firstName, possessive } from '#shared/values/words.ts'

import { practiceAnswers } from './knowledge/practiceAnswers.ts'
import { callbacksOn } from './panel/summaries.ts'

const aiPath = ({ id }: ServerLine) => `/lines/${encodeURIComponent(id)}/ai`

/** Somebody on call who was entered with a number of their own, rather than as a member of the practice. */
const isEnteredAs = ({ user_id, name }: OnCallContact, person: string) =>
  !user_id && name.trim().toLowerCase() === person.trim().toLowerCase()

/**
 * A contact without a `user_id` is matched by name, ignoring case and outer spaces: "ana rivera "
 * is Ana Rivera, but "Dr. Rivera" isn't.
 */
const isLeaver = ({ id, name }: Leaver, contact: OnCallContact) => contact.user_id === id || isEnteredAs(contact, name)

/**
 * Works out the crisis settings with the successor in the leaver's place, but doesn't store them.
 * It throws if the successor can't be rung and nobody but the leaver is on call.
 */
async function crisisWithout(leaver: Leaver, lineId: string, { user_id, name }: Successor) {
  const { aiPanel, lines } = window.kivo
  const options = await aiPanel.transferOptions(lineId)
  // Without options, or without the successor among them, this is undefined and counts as not
  // reachable.
  const canRing = options?.people.some((person) => person.user_id === user_id && person.has_mobile)
  return changeNewest(
    () => lines.getCrisis(lineId),
    ({ config }) => {
      // A successor who is on call already keeps that place and isn't listed a second time.
      const isListed = config.oncall.some((contact) => contact.user_id === user_id)
      // Callers in crisis must not wait for a phone that nobody has.
      if (!canRing && !isListed && config.oncall.every((contact) => isLeaver(leaver, contact)))
        throw new Error(
          `${name} has no mobile in Kivo yet, so callers in crisis couldn’t reach them. Choose someone else.`,
        )
      const heir = canRing && !isListed ? [{ user_id, name, number: '' }] : []
      // `heir` holds one entry at most and `splice(0)` empties it, so the successor takes the
      // leaver's first place and further entries of the leaver are dropped: Ana, Lee, Ana with
      // Theo as successor becomes Theo, Lee. With an empty `heir` the leaver's entries just go.
      const oncall = config.oncall.flatMap((contact) => (isLeaver(leaver, contact) ? heir.splice(0) : contact))
      return { ...config, oncall }
    },
  )
}

const putThrough = (line: ServerLine) => `Callers in crisis on ${nameOfLine(line)} are put through to`

async function crisisNeeds(
  line: ServerLine,
  leaver: Leaver,
  lines: readonly ServerLine[],
  colleagues: readonly string[],
): Promise<Need[]> {
  const { config } = await window.kivo.lines.getCrisis(line.id)
  // If the mode rings nobody on call, the list has no effect on callers and nothing needs doing.
  if (!ringsOnCall(config)) return []
  const first = firstName(leaver.name) ?? leaver.name
  // Place 0 is worded "first", any later one "too". At -1 the leaver isn't on call, and `theirs`
  // is left out of the result below.
  const place = config.oncall.findIndex((contact) => isLeaver(leaver, contact))
  const theirs: Need = {
    text: `${putThrough(line)} ${first} ${place === 0 ? 'first' : 'too'}.`,
    path: aiPath(line),
    mustChoose: true,
    // Does the same work as the hand-over but stores nothing, so an unfit successor is refused
    // before anything is written.
    canTake: (successor) => crisisWithout(leaver, line.id, successor),
    handOver: async (successor) =>
      window.kivo.lines.updateCrisis(line.id, await crisisWithout(leaver, line.id, successor)),
  }
  // Ana Rivera may have been entered as "Dr. Rivera", and nothing says whose phone an outside number is.
  const unclear = config.oncall.filter(
    (contact) =>
      !contact.user_id &&
      !isLeaver(leaver, contact) &&
      !colleagues.some((name) => isEnteredAs(contact, name)) &&
      !lines.some(({ telnyx_number }) => samePhone(telnyx_number, contact.number)),
  )
  return [
    ...(place < 0 ? [] : [theirs]),
    ...unclear.map(({ name, number }) => ({
      text: `${putThrough(line)} ${name} at ${formatPhone(number)}. Check that this isn’t ${possessive(first)} phone.`,
      path: aiPath(line),
    })),
  ]
}

/** Somebody on call who was entered with a number, rather than as a member of the practice. */
async function onCallNeed(line: ServerLine, number: string | undefined, text: string): Promise<Need | false> {
  const { config } = await window.kivo.lines.getCrisis(line.id)
  // Contacts with a `user_id` are passed over: `crisisWithout` stores such members with an empty
  // number, so there is none to compare.
  const isCalled = config.oncall.some((contact) => !contact.user_id && samePhone(contact.number, number))
  return ringsOnCall(config) && isCalled && { text, path: aiPath(line) }
}

/**
 * Swaps the leaver's address for the successor's in the line's team contacts and stores the whole
 * record.
 */
async function callbacksWithout(lineId: string, leaver: Leaver, { email }: Successor) {
  const { aiPanel } = window.kivo
  const config = await changeNewest(
    () => aiPanel.config(lineId),
    (newest): AiAssistantConfig => ({
      ...newest,
      team_contacts: (newest?.team_contacts ?? []).map((contact) => {
        const emails = textsIn(contact.emails)
        const others = emails.filter((address) => !sameEmail(address, leaver.email))
        // The successor is added only where the leaver's address was found and theirs isn't there
        // yet. From Ana and the desk one address of two is left, so Theo joins. A contact with the
        // desk alone keeps one of one and stays as it is. A successor without an email adds
        // nothing.
        const isHeir = !!email && others.length < emails.length && !others.some((one) => sameEmail(one, email))
        return { ...contact, emails: isHeir ? [...others, email] : others }
      }),
      telnyx_assistant_id: null,
    }),
  )
  // The cleared `telnyx_assistant_id` goes out with this save, so that the provider's assistant is
  // made anew.
  return aiPanel.save(lineId, config)
}

/** The practice build only takes these addresses over: the line-only build is where they are entered. */
async function callbackNeed(line: ServerLine, leaver: Leaver): Promise<Need | false> {
  // A line without a record reads as `{}`, for which `callbacksOn` is false. Addresses that are
  // still listed while callbacks are switched off raise no need either.
  const config: AiAssistantConfig = (await window.kivo.aiPanel.config(line.id)) ?? {}
  const isSent = config.team_contacts?.some(({ emails }) => textsIn(emails).some((one) => sameEmail(one, leaver.email)))
  return (
    callbacksOn(config) &&
    !!isSent && {
      text: `Requests for a call back on ${nameOfLine(line)} are emailed to ${firstName(leaver.name) ?? leaver.name}.`,
      handOver: (successor) => callbacksWithout(line.id, leaver, successor),
    }
  )
}

async function chatNeeds(formId: string): Promise<Need[]> {
  const { scheduling_form_id: booking } = (await window.kivo.chatbot.getConfig()) ?? {}
  // Without a chat config `booking` is undefined and matches no form.
  if (booking !== formId) return []
  return [{ text: 'The chat on your website offers it for booking a time.', path: '/settings?tab=websites' }]
}

/** The AI receptionists and the website chat repeat what the practice has written, also when that has changed. */
async function answerNeeds(fits: (words: string) => boolean, what: string): Promise<Need[]> {
  const { data } = await window.kivo.aiPanel.knowledge()
  const words = [...practiceAnswers(data.faqs).map(({ answer }) => answer), textOf(data.custom_info)]
  // However many answers fit, there is one need, since they are all changed in the same place.
  if (!words.some(fits)) return []
  return [{ text: `An answer in What Kivo knows holds ${what}.`, path: '/settings?tab=knowledge', isWording: true }]
}

/** Lines whose AI texts callers the link, and answers that hold it. */
async function linkNeeds(thing: LinkedThing): Promise<Need[]> {
  const link = await lostLink(thing)
  // Without a link there is no address to look for, so nothing is searched.
  if (!link) return []
  // Not awaited here, so that the lines and the practice's answers are searched side by side and
  // joined below.
  const texted = needsOfEach(await window.kivo.lineControls.all(), async (line) => {
    const { links_enabled: isOn, actions = [] } = (await window.kivo.aiPanel.config(line.id)) ?? {}
    const isSent = actions.some(({ enabled, url }) => enabled && leadsTo(url, link.address))
    const text = `The AI on ${nameOfLine(line)} texts callers ${link.words}.`
    // An unset `links_enabled` counts as on, just as in `linksOn`. A link that is switched off, or
    // one on a line that texts none, reaches no caller.
    return isOn !== false && isSent && { text, path: aiPath(line) }
  })
  const answered = answerNeeds((words) => leadsTo(words, link.address), link.words)
  return (await Promise.all([texted, answered])).flat()
}

/** Lines whose AI puts callers through to somebody or something. */
const transferNeeds = (
  lines: readonly ServerLine[],
  isIt: (target: { user_id?: string | null; line_id?: string | null }) => boolean,
  whom: string,
): Promise<Need[]> =>
  needsOfEach(lines, async (line) => {
    const transfer = (await window.kivo.aiPanel.config(line.id))?.transfer
    const text = `The AI on ${nameOfLine(line)} transfers callers to ${whom}.`
    // Targets stay in the record while transfers are switched off, and then they put nobody
    // through.
    return !!transfer?.enabled && transfer.targets.some(isIt) && { text, path: aiPath(line) }
  })

export const receptionistNeeds: NeedsByKind = {
  async colleague(leaver) {
    const { lineControls, users } = window.kivo
    // The team list only spares needless questions about outside numbers. If it can't be read, an
    // empty list leads to more of them, whereas a failed read of the lines fails the whole check.
    const [lines, team] = await Promise.all([lineControls.all(), users.list().catch(() => [])])
    const colleagues = team.filter(({ user_id }) => user_id !== leaver.id).map(({ name }) => name ?? '')
    const needs = await Promise.all([
      ...lines.map((line) => crisisNeeds(line, leaver, lines, colleagues)),
      transferNeeds(lines, ({ user_id }) => user_id === leaver.id, firstName(leaver.name) ?? leaver.name),
      needsOfEach(lines, (line) => callbackNeed(line, leaver)),
    ])
    return needs.flat()
  },
  async line({ id }) {
    const all = await window.kivo.lineControls.all()
    // The removed line's own settings go with it, so only the other lines can still send callers
    // there.
    const others = all.filter((line) => line.id !== id)
    // Looked up in the full list, as `others` no longer holds the line. Without a number the
    // answers aren't searched.
    const number = all.find((line) => line.id === id)?.telnyx_number
    const needs = await Promise.all([
      needsOfEach(others, (line) => onCallNeed(line, number, `${putThrough(line)} it.`)),
      transferNeeds(others, ({ line_id }) => line_id === id, 'it'),
      number && kivoConfig.practiceScope ? answerNeeds((words) => givesNumber(words, number), 'this number') : [],
    ])
    return needs.flat()
  },
  // Here `id` is the phone number itself, which is why it is both compared and formatted.
  formerMobile: async ({ id }) =>
    needsOfEach(await window.kivo.lineControls.all(), (line) =>
      onCallNeed(line, id, `Callers in crisis on ${nameOfLine(line)} are still put through to ${formatPhone(id)}.`),
    ),
  // A form can be offered by the chat and also texted or quoted as a link, so both are searched. A
  // booking step concerns the chat alone.
  form: async (thing) => (await Promise.all([chatNeeds(thing.id), linkNeeds(thing)])).flat(),
  bookingStep: ({ id }) => chatNeeds(id),
  packet: linkNeeds,
  formLink: linkNeeds,
}

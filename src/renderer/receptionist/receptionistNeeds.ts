import {
  needsOfEach,
  type Leaver,
  type Need,
  type NeedSource,
  type Removable,
  type Successor,
} from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { leadsTo, lostLink } from '#renderer/data/reading/lostLink.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { givesNumber, nameOfLine, namesHours, saysName } from '#renderer/lines/lineWords.ts'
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

/** Also somebody who was entered with a number of their own. */
const isLeaver = ({ id, name }: Leaver, contact: OnCallContact) =>
  contact.user_id === id || (!contact.user_id && contact.name.trim().toLowerCase() === name.trim().toLowerCase())

async function crisisWithout(leaver: Leaver, lineId: string, { user_id, name }: Successor) {
  const { aiPanel, lines } = window.kivo
  const options = await aiPanel.transferOptions(lineId)
  const canRing = options?.people.some((person) => person.user_id === user_id && person.has_mobile)
  return changeNewest(
    () => lines.getCrisis(lineId),
    ({ config }) => {
      const isListed = config.oncall.some((contact) => contact.user_id === user_id)
      // Callers in crisis must not wait for a phone that nobody has.
      if (!canRing && !isListed && config.oncall.every((contact) => isLeaver(leaver, contact)))
        throw new Error(
          `${name} has no mobile in Kivo yet, so callers in crisis couldn’t reach them. Choose someone else.`,
        )
      const heir = canRing && !isListed ? [{ user_id, name, number: '' }] : []
      const oncall = config.oncall.flatMap((contact) => (isLeaver(leaver, contact) ? heir.splice(0) : contact))
      return { ...config, oncall }
    },
  )
}

const putThrough = (line: ServerLine) => `Callers in crisis on ${nameOfLine(line)} are put through to`

async function crisisNeeds(line: ServerLine, leaver: Leaver, lines: readonly ServerLine[]): Promise<Need[]> {
  const { config } = await window.kivo.lines.getCrisis(line.id)
  if (!ringsOnCall(config)) return []
  const first = firstName(leaver.name) ?? leaver.name
  const place = config.oncall.findIndex((contact) => isLeaver(leaver, contact))
  const theirs: Need = {
    text: `${putThrough(line)} ${first} ${place === 0 ? 'first' : 'too'}.`,
    path: aiPath(line),
    mustChoose: true,
    canTake: (successor) => crisisWithout(leaver, line.id, successor),
    handOver: async (successor) =>
      window.kivo.lines.updateCrisis(line.id, await crisisWithout(leaver, line.id, successor)),
  }
  // Ana Rivera may have been entered as "Dr. Rivera", and nothing says whose phone an outside number is.
  const unclear = config.oncall.filter(
    (contact) =>
      !contact.user_id &&
      !isLeaver(leaver, contact) &&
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
  const isCalled = config.oncall.some((contact) => !contact.user_id && samePhone(contact.number, number))
  return ringsOnCall(config) && isCalled && { text, path: aiPath(line) }
}

async function callbacksWithout(lineId: string, leaver: Leaver, { email }: Successor) {
  const { aiPanel } = window.kivo
  const config = await changeNewest(
    () => aiPanel.config(lineId),
    (newest): AiAssistantConfig => ({
      ...newest,
      team_contacts: (newest?.team_contacts ?? []).map((contact) => {
        const emails = textsIn(contact.emails)
        const others = emails.filter((address) => !sameEmail(address, leaver.email))
        const isHeir = !!email && others.length < emails.length && !others.some((one) => sameEmail(one, email))
        return { ...contact, emails: isHeir ? [...others, email] : others }
      }),
      telnyx_assistant_id: null,
    }),
  )
  return aiPanel.save(lineId, config)
}

/** The practice build only takes these addresses over: the line-only build is where they are entered. */
async function callbackNeed(line: ServerLine, leaver: Leaver): Promise<Need | false> {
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

async function greetingNeed(
  line: ServerLine,
  name: string,
  isIn = (greeting: string) => greeting.includes(name),
): Promise<Need | null> {
  const ai = textOf((await window.kivo.aiPanel.config(line.id))?.greeting)
  if (isIn(ai))
    return { text: `The AI on ${nameOfLine(line)} still greets callers with “${name}”.`, path: aiPath(line) }
  if (!isIn(textOf(line.voicemail_greeting))) return null
  return {
    text: `The voicemail greeting of ${nameOfLine(line)} still says “${name}”.`,
    path: `/lines/${encodeURIComponent(line.id)}`,
  }
}

async function chatNeeds(formId: string): Promise<Need[]> {
  const { scheduling_form_id: booking } = (await window.kivo.chatbot.getConfig()) ?? {}
  if (booking !== formId) return []
  return [{ text: 'The chat on your website offers it for booking a time.', path: '/settings?tab=websites' }]
}

/** The AI receptionists and the website chat repeat what the practice has written, also when that has changed. */
async function answerNeeds(fits: (answer: string) => boolean, problem: string): Promise<Need[]> {
  const { data } = await window.kivo.aiPanel.knowledge()
  // Only the sentences in question: some practices describe themselves at length.
  const others = textOf(data.custom_info).split(/\n|(?<=[.!?]) +(?=\p{Lu})/u)
  return [...practiceAnswers(data.faqs).map(({ answer }) => answer), ...others].filter(fits).map((answer) => ({
    text: `An answer in What Kivo knows ${problem}: “${answer}”`,
    path: '/settings?tab=knowledge',
    isWording: true,
  }))
}

/** The line-only build tells the AI hours of the line's own, which no page of this build shows. */
async function toldHours(line: ServerLine): Promise<Need | false> {
  const { aiPanel } = window.kivo
  const read = async () => (await aiPanel.config(line.id)) ?? {}
  const forget = ({ knowledge_base, ...config }: AiAssistantConfig): AiAssistantConfig => ({
    ...config,
    knowledge_base: { ...knowledge_base, hours: '' },
    telnyx_assistant_id: null,
  })
  const { enabled, knowledge_base: told } = await read()
  const hours = textOf(told?.hours)
  return (
    enabled === true &&
    hours !== '' && {
      text: `The AI on ${nameOfLine(line)} has hours of its own: “${hours}”.`,
      fix: { label: 'Use these hours', run: async () => aiPanel.save(line.id, await changeNewest(read, forget)) },
    }
  )
}

/** Lines whose AI texts callers the link, and answers that hold it. */
async function linkNeeds(thing: Removable): Promise<Need[]> {
  const link = await lostLink(thing)
  if (!link) return []
  const texted = needsOfEach(await window.kivo.lineControls.all(), async (line) => {
    const { links_enabled: isOn, actions = [] } = (await window.kivo.aiPanel.config(line.id)) ?? {}
    const isSent = actions.some(({ enabled, url }) => enabled && leadsTo(url, link.address))
    const text = `The AI on ${nameOfLine(line)} texts callers ${link.words}.`
    return isOn !== false && isSent && { text, path: aiPath(line) }
  })
  const answered = answerNeeds((answer) => leadsTo(answer, link.address), `holds ${link.words}`)
  return (await Promise.all([texted, answered])).flat()
}

export const receptionistNeeds: NeedSource = async (thing) => {
  if (thing.kind === 'practiceHours')
    return [
      ...(await needsOfEach(await window.kivo.lineControls.all(), toldHours)),
      ...(await answerNeeds(namesHours, 'names hours. Check that they’re still right')),
    ]
  if (thing.kind === 'form') return (await Promise.all([chatNeeds(thing.id), linkNeeds(thing)])).flat()
  if (thing.kind === 'bookingStep') return chatNeeds(thing.id)
  if (thing.kind === 'packet' || thing.kind === 'formLink') return linkNeeds(thing)
  if (thing.kind === 'formerMobile')
    return needsOfEach(await window.kivo.lineControls.all(), (line) =>
      onCallNeed(
        line,
        thing.id,
        `Callers in crisis on ${nameOfLine(line)} are still put through to ${formatPhone(thing.id)}.`,
      ),
    )
  if (thing.kind !== 'colleague' && thing.kind !== 'line') return []
  const all = await window.kivo.lineControls.all()
  const lines = all.filter(({ id }) => id !== thing.id)
  const transfers = await needsOfEach(lines, async (line) => {
    const transfer = (await window.kivo.aiPanel.config(line.id))?.transfer
    const isTarget = transfer?.targets.some(({ user_id, line_id }) =>
      thing.kind === 'line' ? line_id === thing.id : user_id === thing.id,
    )
    const whom = thing.kind === 'line' ? 'it' : firstName(thing.name)
    return (
      !!transfer?.enabled &&
      !!isTarget && { text: `The AI on ${nameOfLine(line)} transfers callers to ${whom}.`, path: aiPath(line) }
    )
  })
  if (thing.kind === 'line') {
    const number = all.find(({ id }) => id === thing.id)?.telnyx_number
    const onCall = await needsOfEach(lines, (line) => onCallNeed(line, number, `${putThrough(line)} it.`))
    const isGiven = (answer: string) => !!number && givesNumber(answer, number)
    return [
      ...onCall,
      ...transfers,
      ...(kivoConfig.practiceScope ? await answerNeeds(isGiven, 'gives this number') : []),
    ]
  }
  const first = firstName(thing.name) ?? thing.name
  // Callers would wait for somebody who has left.
  const greetings = await needsOfEach(lines, (line) =>
    greetingNeed(line, first, (greeting) => saysName(greeting, first)),
  )
  const crisis = await Promise.all(lines.map((line) => crisisNeeds(line, thing, lines)))
  const callbacks = await needsOfEach(lines, (line) => callbackNeed(line, thing))
  return [...crisis.flat(), ...transfers, ...callbacks, ...greetings]
}

/*
 * Finds what in the automations depends on something that is about to go or pause: a colleague, a
 * form, a booking step, a packet, a form link, a sender or a calendar during time off. For each
 * kind, needs reads the automations, the built-in e-mails or the client journey over window.kivo
 * and returns sentences with the page to visit. Some needs of a colleague also carry handOver,
 * which gives the work to a successor and reads the record afresh before saving.
 */
import {
  needsOfEach,
  type Leaver,
  type Need,
  type NeedsByKind,
  type Removable,
  type Successor,
} from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { leadsTo, lostLink, type LinkedThing } from '#renderer/data/reading/lostLink.ts'
import { clinicianOf } from '#renderer/lines/hours/calendarsOf.ts'
import { isAwayForDays } from '#renderer/lines/hours/unreadDuringTimeOff.ts'
import { BUILTIN_NAMES, builtinPath } from '#renderer/practice/reminders/builtinWords.ts'
import type { AutomationSummary } from '#shared/automations/automation.ts'
import { draftOf } from '#shared/automations/clientJourney.ts'
import type { FlowNode } from '#shared/automations/flowSpec.ts'
import type { StepType } from '#shared/automations/stepTypes.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import { textOf, textsIn } from '#shared/values/read.ts'
import { andList, firstName } from '#shared/values/words.ts'

import { inFlow } from './flowRequests.ts'

const NOTIFY: StepType = 'action.email_notify'
const REPLY: StepType = 'action.email_autoreply'
const TEXT: StepType = 'action.sms'
const JOURNEY_PATH = '/forms/automations/journey'

const pathOf = (flowId: string) => `/forms/automations/${encodeURIComponent(flowId)}`

const emails = ({ type, data }: FlowNode, email: string) =>
  type === NOTIFY && textsIn(data.to).some((address) => sameEmail(address, email))

const answersTo = ({ type, data }: FlowNode, email: string) => type === REPLY && sameEmail(textOf(data.reply_to), email)

/** The step with one address in place of another. A list that would be empty stays as it is, since it couldn't be saved. */
function withAddress(step: FlowNode, from: string, to: string | null): FlowNode {
  // With no new address the field becomes undefined, so the step names no reply address.
  if (answersTo(step, from)) return { ...step, data: { ...step.data, reply_to: to ?? undefined } }
  if (!emails(step, from)) return step
  const others = textsIn(step.data.to).filter((address) => !sameEmail(address, from))
  // The new address goes to the end, unless the list has it already: from [A, B], replacing A by B
  // gives [B]. With no new address and A alone, nothing is left and the step stays unchanged.
  if (to && !others.some((address) => sameEmail(address, to))) others.push(to)
  return others.length > 0 ? { ...step, data: { ...step.data, to: others } } : step
}

async function handOverFlow(flowId: string, from: string, { email }: Successor): Promise<void> {
  const { formsAutomations } = window.kivo
  await inFlow(flowId, async () => {
    // Read again at this moment, not taken from the earlier listing, so changes made to the steps
    // in between are kept. Name, enabled and the rest of the spec go back as read.
    const flow = await beforeSending(formsAutomations.get(flowId))
    if (!flow) return
    const { name, enabled, spec } = flow
    const nodes = spec.nodes.map((step) => withAddress(step, from, email))
    await formsAutomations.save(flowId, { name, enabled, spec: { ...spec, nodes } })
  })
}

/** Automations that tell that person of new submissions, or ask clients to reply to them. */
async function writingTo(flows: readonly AutomationSummary[], { name, email }: Leaver): Promise<Need[]> {
  if (!email) return []
  const first = firstName(name) ?? name
  // The step types in the summaries are enough to rule out automations that can't match, which
  // saves reading those in full; the addresses need the full read below.
  const writing = flows.filter(({ step_types }) => step_types.includes(NOTIFY) || step_types.includes(REPLY))
  return needsOfEach(writing, async ({ flow_id }) => {
    const flow = await window.kivo.formsAutomations.get(flow_id)
    if (!flow) return null
    const { nodes } = flow.spec
    const uses = [
      ...(nodes.some((step) => emails(step, email)) ? [`emails ${first} about new submissions`] : []),
      ...(nodes.some((step) => answersTo(step, email)) ? [`asks clients to reply to ${first}`] : []),
    ]
    if (uses.length === 0) return null
    return {
      text: `The automation “${flow.name}” ${andList(uses)}.`,
      path: pathOf(flow_id),
      // Saved as a list, its branches would be lost.
      ...(!flow.branched && { handOver: (successor: Successor) => handOverFlow(flow_id, email, successor) }),
    }
  })
}

/** Automations that ask clients to reply to that address. */
async function answering(address: string): Promise<Need[]> {
  const flows = (await window.kivo.formsAutomations.list()).filter(({ step_types }) => step_types.includes(REPLY))
  return needsOfEach(flows, async ({ flow_id, name }) => {
    const steps = (await window.kivo.formsAutomations.get(flow_id))?.spec.nodes ?? []
    const isUsed = steps.some((step) => answersTo(step, address))
    return isUsed && { text: `Replies to the automation “${name}” go there.`, path: pathOf(flow_id) }
  })
}

/**
 * Without the service there are no built-ins to find. Other states throw, so that a failed read
 * isn't taken for "nothing depends on this".
 */
async function readBuiltins() {
  const answer = await window.kivo.emailAutomations.list()
  if (answer.state === 'not_set_up') return []
  if (answer.state !== 'ok') throw new Error(answer.state)
  return answer.builtins
}

async function welcomePacket(packetId: string): Promise<Need[]> {
  const welcome = (await readBuiltins()).find(({ key }) => key === 'welcome_packet')
  if (welcome?.settings.bundle_id !== packetId) return []
  return [
    {
      text: 'It is the welcome packet, whose link goes to everyone who books a first visit.',
      path: builtinPath('welcome_packet'),
    },
  ]
}

/** Automations whose messages lead there. */
async function linkingTo(thing: LinkedThing): Promise<Need[]> {
  // Without a link there is nothing to look for, and the lists aren't read.
  const link = await lostLink(thing)
  if (!link) return []
  const flows = await window.kivo.formsAutomations.list()
  const builtins = (await readBuiltins()).filter(({ settings }) => leadsTo(settings, link.address))
  const writing = flows.filter(({ step_types }) => step_types.includes(REPLY) || step_types.includes(TEXT))
  const found = await needsOfEach(writing, async ({ flow_id, name }) => {
    const steps = (await window.kivo.formsAutomations.get(flow_id))?.spec.nodes
    return (
      leadsTo(steps, link.address) && { text: `The automation “${name}” sends ${link.words}.`, path: pathOf(flow_id) }
    )
  })
  return [
    ...found,
    ...builtins.map(({ key }) => ({
      text: `“${BUILTIN_NAMES[key]}” sends ${link.words}.`,
      path: builtinPath(key),
    })),
  ]
}

async function handOverJourney(leaver: Leaver, successor: Successor): Promise<void> {
  const { clientJourney } = window.kivo
  const newest = await beforeSending(clientJourney.getSettings())
  // Somebody may have given the inquiries to another person since the need was listed; that choice
  // is left as it is. Missing settings end here too.
  if (newest?.assignee_sub !== leaver.id) return
  const saved = await clientJourney.saveSettings({ ...draftOf(newest), assignee_sub: successor.user_id })
  // saveSettings reports a refusal as a value; thrown, it reaches the caller of handOver as a
  // failure.
  if (!saved.ok) throw new Error(saved.error)
}

/**
 * Carries no handOver: the colleague entry adds one, while time off passes the need on as a mere
 * notice.
 */
const takesInquiries = (name: string): Need => ({
  text: `${firstName(name)} gets the new client inquiries that need a person.`,
  path: JOURNEY_PATH,
})

/**
 * Serves both forms and booking steps: the id is compared with the journey's booking form, so
 * missing settings or another id give no need.
 */
async function bookingNeeds({ id }: Removable<'form' | 'bookingStep'>): Promise<Need[]> {
  const journey = await window.kivo.clientJourney.getSettings()
  if (journey?.booking_form_id !== id) return []
  return [{ text: 'Every new client inquiry is answered with its link, to book a time.', path: JOURNEY_PATH }]
}

const needs: NeedsByKind = {
  async colleague(leaver) {
    const { clientJourney, formsAutomations } = window.kivo
    const [journey, flows] = await Promise.all([clientJourney.getSettings(), formsAutomations.list()])
    const inquiries = { ...takesInquiries(leaver.name), handOver: (to: Successor) => handOverJourney(leaver, to) }
    return [...(journey?.assignee_sub === leaver.id ? [inquiries] : []), ...(await writingTo(flows, leaver))]
  },
  async form(thing) {
    const [booking, linking, flows] = await Promise.all([
      bookingNeeds(thing),
      linkingTo(thing),
      window.kivo.formsAutomations.list(),
    ])
    // An automation that starts with the form and also sends its link is reported twice, once for
    // each reason.
    const starting = flows.filter(({ trigger_form_id }) => trigger_form_id === thing.id)
    return [
      ...booking,
      ...linking,
      ...starting.map(({ name, flow_id }) => ({
        text: `The automation “${name}” starts with it.`,
        path: pathOf(flow_id),
      })),
    ]
  },
  bookingStep: bookingNeeds,
  packet: async (thing) => (await Promise.all([welcomePacket(thing.id), linkingTo(thing)])).flat(),
  formLink: linkingTo,
  sender: ({ address }) => answering(address),

  /** Nobody else is told of inquiries that wait while this calendar's clinician is away. */
  async timeOff({ lineId, days }) {
    if (!isAwayForDays(days)) return []
    const [found, journey, team] = await Promise.all([
      clinicianOf(lineId),
      window.kivo.clientJourney.getSettings(),
      window.kivo.users.list(),
    ])
    // Without a chosen assignee, the first owner in the team list counts as the one who gets the
    // inquiries.
    const assignee = journey?.assignee_sub ?? team.find(({ role }) => role === 'owner')?.user_id
    // There is a need if the journey is on, the calendar's clinician is that person and the team
    // has somebody else: an owner who works alone gets no notice, in a team of two they do.
    const isTheirs = journey?.enabled && team.length > 1 && found?.clinician.id === assignee
    return found && isTheirs ? [takesInquiries(found.clinician.name)] : []
  },
}

/**
 * Without practiceScope no kind has an entry, so nothing is read or reported.
 */
export const automationNeeds = kivoConfig.practiceScope ? needs : {}

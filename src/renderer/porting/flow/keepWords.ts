/*
 * Turns the state of a flow into the words on screen: the step's heading and intro, the frame
 * around it, the page shown after sending and the label of the main button. Each function only
 * reads the flow it is given, so the words follow the state and nothing is kept here. The view
 * outranks the step: "fix" and "sent" are looked at first, and the step decides the rest.
 * `frameOf` takes its heading from `headOf` until something was sent, after which `sentWords`
 * supplies the heading instead.
 */
import { daysLeft, fixHead } from '#renderer/porting/guides/fixRows.ts'
import { companyOf } from '#renderer/porting/guides/guideFor.ts'
import { proofStepTitle } from '#renderer/porting/guides/guideSteps.ts'
import { sourceInfo } from '#renderer/porting/guides/sources.ts'
import { plural } from '#shared/values/words.ts'

import { carrierWord, fixRowsOf, guideOf, hintsOf, phoneOf } from './flowView.ts'
import { isFixing, letterDone, positionOf, stepsOf, type Flow } from './portFlow.ts'

export interface StepHead {
  heading: string
  intro: string | null
}

/** These check an account's details rather than a bill's. */
const WITHOUT_BILLS = ['google_voice', 'spruce', 'ringcentral']

/**
 * At "number" and "where" the source may still change, so the title is asked for with null. A
 * request under correction already has its source and uses it at every step. The step list and the
 * heading both read this, so that they can't disagree.
 */
const proofTitle = ({ port, step }: Flow) =>
  proofStepTitle((step !== 'number' && step !== 'where') || isFixing({ port }) ? (port?.source ?? null) : null)

/** The step's heading and intro. */
export function headOf(flow: Flow): StepHead {
  const { port, step, view } = flow
  const guide = guideOf(flow)
  const hints = hintsOf(flow)
  const plain = (heading: string) => ({ heading, intro: null })
  const title = stepsOf(flow)[positionOf(flow)]?.title ?? ''
  // Without a record there is no exception date to read below, so a new flow gets the bare step
  // title whatever its view.
  if (!port) return plain(title)
  if (view === 'fix') {
    const context = { carrier: carrierWord(flow), fax: flow.kind === 'fax', days: daysLeft(port.exception_at) }
    return fixHead(fixRowsOf(flow), context)
  }
  switch (step) {
    case 'where':
      // The view "guide" without a guide for the source falls through to the question of where the
      // number is.
      if (view === 'guide' && guide) return plain(guide.title)
      return {
        heading: `Where is ${phoneOf(flow)} now?`,
        intro: 'Pick who you pay for it. We’ll show exactly what to get from them, and where it goes.',
      }
    case 'account':
      return hints ?? plain('Carrier account')
    case 'address': {
      // With no guide the lookup is for an empty string, which isn't in the list, so "bill" is the
      // default.
      const document = WITHOUT_BILLS.includes(guide?.source ?? '') ? 'account' : 'bill'
      // The intro has its own "your". A carrier word that begins with "your " would double it: "on
      // your your carrier bill".
      const carrier = carrierWord(flow).replace(/^your /, '')
      const intro = `Use the details exactly as they appear on your ${carrier} ${document}.`
      return { heading: 'Address and signer', intro: [intro, hints?.addressHint].filter(Boolean).join(' ') }
    }
    case 'bill':
      return plain(proofTitle(flow))
    case 'number':
    case 'loa':
    case 'review':
      return plain(title)
  }
}

/** What the step frame shows around the guided flow. */
export function frameOf(flow: Flow) {
  const { port, view, kind, sent } = flow
  // Copies the step instead of changing it, because the list comes from constants that all flows
  // share.
  const steps = stepsOf(flow).map((step) => (step.key === 'bill' ? { ...step, title: proofTitle(flow) } : step))
  const fixes = view === 'fix' ? fixRowsOf(flow).length : 0
  const days = port && daysLeft(port.exception_at)
  const source = sourceInfo(port?.source)
  const isWork = source?.id === 'google_voice' && port?.source_variant === 'workspace'
  // Null stands for a sent request and turns the eyebrow into "Sent". Positions count from 0, so
  // the first of seven steps would read "step 1 of 7".
  const state =
    view === 'sent'
      ? null
      : view === 'fix'
        ? `needs ${plural(fixes, 'fix', 'fixes')}`
        : `step ${positionOf(flow) + 1} of ${steps.length}`
  const usual = `Usually 1–3 weeks · your ${kind === 'fax' ? 'fax number' : 'number'} keeps working until move day`
  const left = days === null ? '' : ` · ${plural(days, 'day')} left`
  // While fixing, `current` is -1, so no step is marked as the current one. The heading is spread
  // in last and is left blank once sent.
  return {
    steps,
    current: view === 'fix' ? -1 : positionOf(flow),
    sourceName: source ? `${source.name}${isWork ? ' (work)' : ''}` : null,
    title: isFixing(flow) ? 'Fix your transfer' : 'Keep my number',
    eyebrow: state ? `Keep my number · ${state}` : 'Sent',
    note: port && (isFixing(flow) ? `${carrierWord(flow)} needs corrections${left}` : usual),
    ...(sent ? { heading: '', intro: null } : headOf(flow)),
  }
}

export interface SentWords {
  heading: string
  lead: string
  stages: readonly [title: string, text: string][]
  keep: string
  keepSub: string
}

/** `others` counts the people who will answer besides the one at the screen. */
export function sentWords(flow: Flow, others: number): SentWords {
  const { kind, sent } = flow
  const guide = guideOf(flow)
  // Null from either side of the `&&` falls through to the general carrier word.
  const company = (guide && companyOf(guide)) ?? carrierWord(flow)
  const fax = kind === 'fax'
  // 0 adds nothing, 1 gives " and 1 other person" and 3 gives " and 3 others".
  const withOthers = others === 0 ? '' : others === 1 ? ' and 1 other person' : ` and ${others} others`
  // Whoever only corrects a request doesn't answer the line for it.
  const whom = sent === 'corrections' ? '' : ` for you${withOthers}`
  const moveDay = fax ? 'Faxes start arriving in Kivo.' : `Calls start ringing in Kivo${whom}.`
  // `keepSub` and the stages already speak of the timing, so this closing sentence is cut from the
  // guide's text. The match is exact and only at the end: if the guide words it differently, it
  // stays. Without a guide this is undefined and `keepSub` uses its own sentence.
  const sub = guide?.keep.sub.replace(/ It usually takes a few business days\.$/, '')
  const common = {
    keep: `Keep ${company} until move day`,
    keepSub: `${fax ? 'Faxes keep arriving' : 'Calls keep ringing'} there until the number moves. ${sub ?? 'Cancelling early leaves nothing to move.'}`,
  }
  if (sent === 'corrections') {
    return {
      ...common,
      heading: 'Corrections sent',
      lead:
        flow.unchanged === 'accepted'
          ? `What ${company} refused hasn’t all changed, so they may send it back again.`
          : 'You don’t need to do anything else for now.',
      stages: [
        ['Corrections sent', `The transfer team passes them to ${company}.`],
        [`${company} replies`, 'Usually within a few business days. We’ll email you either way.'],
        ['Move day', moveDay],
      ],
    }
  }
  return {
    ...common,
    heading: `${phoneOf(flow) || 'Your number'} is on its way to Kivo`,
    lead: 'You’re done here. The rest happens between the carriers, and we’ll keep you posted.',
    stages: [
      ['Request sent', `Today, to ${company}.`],
      [
        'The move date is set',
        `${company} picks the day, usually within a few business days. We’ll email you the date, or if they need anything.`,
      ],
      ['Move day', moveDay],
    ],
  }
}

/** The step's main button. */
export function mainButton(flow: Flow): { label: string; disabled: boolean } {
  const { port, step, view, busy, check, picked, forms } = flow
  if (view === 'sent') return { label: 'Done', disabled: false }
  if (view === 'fix') {
    // A note alone is enough to send, but one of nothing but spaces doesn't count.
    const nothing = fixRowsOf(flow).length === 0 && !forms.note.trim()
    return { label: busy ? 'Sending…' : 'Send corrections', disabled: !!busy || nothing }
  }
  const [label, blocked] = buttonOf()
  // While a call is stored the button is disabled whatever the step says, so a second press can't
  // start another.
  return { label: busy ? 'Saving…' : label, disabled: !!busy || blocked }

  function buttonOf(): [label: string, blocked: boolean] {
    switch (step) {
      case 'number':
        // A record already on file passes without a new check; otherwise the number must have been
        // found portable.
        return ['Continue', !port && !check?.portable]
      case 'where':
        return view === 'guide' ? ['I have these · Continue', false] : ['Continue', !picked.source]
      case 'loa':
        // A valid signed letter lets one go on without signing, unless it is to be signed again.
        return [letterDone(flow) && !flow.letter.again ? 'Continue' : 'Sign and continue', false]
      case 'bill':
        return ['Continue', !port?.bill?.uploaded]
      case 'review':
        return isFixing(flow) ? ['Send corrections', false] : ['Send transfer request', !port?.ready_to_submit]
      case 'account':
      case 'address':
        return ['Continue', false]
    }
  }
}

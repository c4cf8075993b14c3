/*
 * Builds the classic booking step as a fixed set of nodes and refills them from the booking step's
 * state. The booking step gets `draw` as its callback; buttons and the provider list call its pick
 * methods, and `draw` reads state, open times and the chosen time to fill each part again. The
 * helpers above the renderer turn that state into words and options and keep nothing themselves.
 * The nodes must exist before `step.start()` runs, because `draw` writes to them.
 */
import { setProperties } from '#renderer/formspec/look/cssValues.ts'
import { chosenColor } from '#renderer/formspec/look/themeVars.ts'
import { button, classes, h, nodeId, redraw, setText, type Child } from '#renderer/formspec/page/dom.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { formatDay } from '#shared/time/day.ts'

import { BOOKING_COPY, CLASSIC_COPY, slotTime, spokenDay, WAITLIST_COPY } from './bookingCopy.ts'
import { createBookingStep, type BookingStep } from './bookingStep.ts'
import type { BookingSlot } from './bookingValue.ts'
import { radioButtons, wordOption, type RadioOption } from './radioButtons.ts'
import { renderSchedulingV2 } from './renderSchedulingV2.ts'

const [INFO, SUCCESS, ERROR] = [
  'kivo-scheduling__status--info',
  'kivo-scheduling__status--success',
  'kivo-scheduling__status--error',
]

/**
 * Returns the words with the class for their tone. A held or selected time is named by its start,
 * with '' when nothing is chosen. After 'holding' is dealt with, a status other than 'taken' reads
 * as too many tries, so a new status needs its own case above the last line. No status gives empty
 * text and no tone.
 */
function statusLine({ state: { status }, chosen }: BookingStep): [text: string, tone?: string] {
  if (status === 'held' || status === 'selected') return [CLASSIC_COPY[status](chosen()?.start ?? ''), SUCCESS]
  if (status === 'holding') return [CLASSIC_COPY.holding, INFO]
  return status ? [status === 'taken' ? CLASSIC_COPY.taken : BOOKING_COPY.tooManyTries, ERROR] : ['']
}

/**
 * The number is cut from the day's text, so a day must keep its two day digits from position 8 on:
 * one ending in "-07" gives "07", then 7, and shows "7".
 */
const dayOption = (step: BookingStep, day: string): RadioOption => ({
  value: day,
  label: spokenDay(day),
  pick: () => step.pickDay(day),
  content: [
    h('span', 'kivo-scheduling__date-day', formatDay(day, 'shortWeekday')),
    h('span', 'kivo-scheduling__date-num', String(Number(day.slice(8)))),
    h('span', 'kivo-scheduling__date-month', formatDay(day, 'month')),
  ],
})

/**
 * The start doubles as the key that is compared with the chosen time, so starts have to differ
 * within one list. With 3 places remaining the button adds "3 left"; with 0, null or no count it
 * shows the time alone.
 */
const timeOption = (step: BookingStep, slot: BookingSlot): RadioOption => ({
  value: slot.start,
  pick: () => step.pickTime(slot),
  content: [
    slotTime(slot.start),
    (slot.slots_remaining ?? 0) > 0 && h('span', 'kivo-scheduling__slot-remaining', `${slot.slots_remaining} left`),
  ],
})

/**
 * Load state is tested first, because an empty list means "no times" only after a load has
 * succeeded. With times on offer the line is free for the time zone note.
 */
function noticeText({ state: { day }, times, offeredTimes, zoneNote }: BookingStep): string {
  if (times.load !== 'loaded') return times.load === 'loading' ? CLASSIC_COPY.loading : BOOKING_COPY.loadFailed(day)
  if (offeredTimes().length > 0) return zoneNote()
  return day ? `${BOOKING_COPY.noTimesOn(day)}.` : CLASSIC_COPY.noDays
}

/**
 * Being on the waitlist is tested before the load state, so the way to leave stays in view while
 * times load or after a load fails.
 */
function waitlistArea(step: BookingStep): Child[] {
  if (step.onWaitlist()) {
    return [
      h('p', { class: classes('kivo-scheduling__status', SUCCESS), role: 'status' }, CLASSIC_COPY.onWaitlist),
      button(
        { class: 'kivo-scheduling__waitlist-link', 'data-key': 'waitlist' },
        step.leaveWaitlist,
        WAITLIST_COPY.leave,
      ),
    ]
  }
  // Until times are loaded it is unknown which lead sentence would be true, so joining is not
  // offered yet.
  if (step.times.load !== 'loaded') return []
  return [
    h(
      'p',
      'kivo-scheduling__waitlist-lead',
      step.offeredTimes().length > 0 ? WAITLIST_COPY.noneWork : WAITLIST_COPY.offer,
    ),
    button({ class: 'kivo-scheduling__waitlist-join', 'data-key': 'waitlist' }, step.joinWaitlist, WAITLIST_COPY.join),
  ]
}

/** Draws the classic look, and hands the client look on. */
export function renderScheduling(element: ElementOf<'scheduling'>, context: RenderContext): HTMLElement {
  // This comes before anything is built, so that only one booking step is created for the element.
  if (context.look === 'client-v2') return renderSchedulingV2(element, context)
  const config = element.scheduling_config
  const root = setProperties(h('div', 'kivo-scheduling'), {
    '--kivo-scheduling-accent': chosenColor(config.accent_color),
  })
  // `draw` is hoisted and can be passed here, but it uses constants declared further down. Calling
  // it before they are set would throw.
  const step = createBookingStep(element, context, root, draw)
  const { state } = step

  const visitTypes = radioButtons('kivo-scheduling__modality', 'kivo-scheduling__modality-btn')
  const provider = h(
    'select',
    { class: 'kivo-select', id: nodeId('provider', element.id) },
    h('option', { value: '' }, CLASSIC_COPY.anyone),
  )
  provider.addEventListener('change', () => step.pickProvider(provider.value))
  const providerLabel = h('label', { class: 'kivo-field__label', for: provider.id }, CLASSIC_COPY.provider)
  const days = radioButtons('kivo-scheduling__dates', 'kivo-scheduling__date-btn')
  // Arrow keys move through the times without calling `pickTime`; among days and visit types they
  // pick at once.
  const times = radioButtons('kivo-scheduling__slots', 'kivo-scheduling__slot-btn', { arrowsPick: false })
  const notice = h('p')
  const status = h('p', { 'aria-live': 'polite' })
  const waitlist = h('div', 'kivo-scheduling__waitlist')

  function draw() {
    // A length of 1 means that only the "anyone" entry is there. Drawing therefore retries while
    // the providers are null or empty, adds them once when they arrive, and leaves the list and
    // the client's choice in it alone after that.
    if (provider.length === 1)
      provider.append(
        ...(state.providers ?? []).map(({ sub, name }) =>
          h('option', { value: sub, selected: sub === state.provider }, name),
        ),
      )
    visitTypes.show(
      BOOKING_COPY.visitType,
      step.visitTypes.map((type) => wordOption(type, CLASSIC_COPY.modalities[type] ?? type, step.pickVisitType)),
      state.visitType,
    )
    days.show(
      BOOKING_COPY.day,
      step.days.map((day) => dayOption(step, day)),
      state.day,
    )
    times.show(
      state.day ? BOOKING_COPY.timesOn(state.day) : '',
      step.offeredTimes().map((slot) => timeOption(step, slot)),
      step.chosen()?.start,
    )
    notice.className = step.times.load === 'loading' ? 'kivo-scheduling__loading' : 'kivo-scheduling__empty'
    setText(notice, noticeText(step))
    const [text, tone] = statusLine(step)
    status.className = classes('kivo-scheduling__status', tone)
    setText(status, text)
    // With the waitlist off, its container simply stays empty.
    if (config.waitlist_enabled) redraw(waitlist, ...waitlistArea(step))
  }

  redraw(
    root,
    visitTypes.node,
    step.offersProviders && h('div', 'kivo-scheduling__clinician', providerLabel, provider),
    days.node,
    times.node,
    notice,
    status,
    waitlist,
  )
  // Starting comes last, so that a draw it sets off finds every node in place.
  step.start()
  return root
}

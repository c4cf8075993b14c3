/*
 * Draws the client look of the booking step, with providers as buttons, marks on full days and a
 * waitlist box that changes shape. Nodes are made once; the booking step calls `draw` to refill
 * them from its state, and presses go back to it through its pick and waitlist methods. The
 * notice, the day heading and the waitlist box share the job of explaining an empty day, so their
 * conditions have to be changed together. `step.start()` runs after the nodes are in place.
 */
import { setProperties } from '#renderer/formspec/look/cssValues.ts'
import { chosenColor } from '#renderer/formspec/look/themeVars.ts'
import { button, classes, h, redraw, setText, type Child } from '#renderer/formspec/page/dom.ts'
import { icon } from '#renderer/formspec/page/icons.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { normalizeBrandColor } from '#shared/practice/brand.ts'
import { formatDay } from '#shared/time/day.ts'

import { BOOKING_COPY, longDay, slotTime, spokenDay, WAITLIST_COPY } from './bookingCopy.ts'
import { createBookingStep, type BookingStep } from './bookingStep.ts'
import type { BookingSlot } from './bookingValue.ts'
import { radioButtons, wordOption, type RadioOption } from './radioButtons.ts'

/**
 * A count appears only where a time takes more than one client. Capacity 5 with 2 remaining gives
 * the label for 2, and 0 remaining is still labelled. A missing capacity counts as 1 and gives no
 * label, as does a null count.
 */
function placesLabel({ capacity = 1, slots_remaining: remaining }: BookingSlot): string | null {
  return capacity > 1 && typeof remaining === 'number' ? BOOKING_COPY.placesLeft(remaining) : null
}

/**
 * The spoken label replaces the button's content for screen readers, so "full" has to be said
 * there too. When `tagged`, a day that is not full gets an empty tag, which gives the buttons the
 * same parts. A full day can still be picked, which lets the client reach its waitlist.
 */
const dayOption = (step: BookingStep, day: string, full: boolean, tagged: boolean): RadioOption => ({
  value: day,
  label: spokenDay(day) + (full ? ', full' : ''),
  modifier: full && 'is-full',
  pick: () => step.pickDay(day),
  content: [
    h('span', 'kivo-book__day-name', formatDay(day, 'shortWeekday')),
    h('span', 'kivo-book__day-num', String(Number(day.slice(8)))),
    tagged && h('span', 'kivo-book__day-tag', full && BOOKING_COPY.full),
  ],
})

/**
 * The check icon follows the chosen time. It is part of the markup that `radioButtons` compares,
 * so a new choice redraws the group.
 */
function timeOption(step: BookingStep, slot: BookingSlot): RadioOption {
  const places = placesLabel(slot)
  return {
    value: slot.start,
    pick: () => step.pickTime(slot),
    content: [
      slotTime(slot.start),
      places && h('span', 'kivo-book__places', places),
      slot.start === step.chosen()?.start && icon('check'),
    ],
  }
}

/**
 * 'selected' stays silent here, and 'held' needs the start of the chosen time. The remaining
 * statuses are looked up by name, so a new one needs a text under the same name in `BOOKING_COPY`.
 */
function statusText({ state: { status }, chosen }: BookingStep): string {
  if (status === 'held') return BOOKING_COPY.held(chosen()?.start ?? '')
  return status && status !== 'selected' ? BOOKING_COPY[status] : ''
}

/**
 * With a waitlist, a loaded day without times gives '' here, because the waitlist box already says
 * so in its title.
 */
function noticeText({ state: { day }, times, offeredTimes, zoneNote }: BookingStep, hasWaitlist: boolean): string {
  if (times.load !== 'loaded') return times.load === 'loading' ? BOOKING_COPY.loading : BOOKING_COPY.loadFailed(day)
  if (offeredTimes().length > 0) return zoneNote()
  if (hasWaitlist) return ''
  return day ? BOOKING_COPY.tryAnotherDay(day) : BOOKING_COPY.callThePractice
}

export function renderSchedulingV2(element: ElementOf<'scheduling'>, context: RenderContext): HTMLElement {
  const config = element.scheduling_config
  const hasWaitlist = config.waitlist_enabled === true
  const root = setProperties(h('div', 'kivo-book'), {
    '--kivo-accent': normalizeBrandColor(chosenColor(config.accent_color)),
  })
  const step = createBookingStep(element, context, root, draw)
  const { state } = step

  // Shown as long as `state.providers` is null. Once there is a list, even an empty one, it is
  // hidden.
  const providerPlace = h('div', 'kivo-book__reserved')
  const providers = radioButtons('kivo-book__seg', 'kivo-book__seg-btn')
  const visitTypes = radioButtons('kivo-book__seg', 'kivo-book__seg-btn')
  const days = radioButtons('kivo-book__days', 'kivo-book__day')
  const dayHeading = h('p', 'kivo-book__dayhead')
  const times = radioButtons('kivo-book__times', 'kivo-book__time', { arrowsPick: false })
  const notice = h('p', 'kivo-book__empty')
  const waitlist = h('div')
  const status = h('p', { class: 'kivo-book__status', 'aria-live': 'polite' })
  // Kept apart from `status`, whose text `draw` overwrites on each run; a waitlist announcement
  // put there could be lost.
  const announcer = h('p', { class: 'kivo-book__sr', 'aria-live': 'polite' })

  // The order matters: `act` changes the waitlist state first, and focus is looked for last, since
  // a redraw replaces the pressed button. After joining, focus lands on the button for leaving,
  // and the other way round.
  function waitlistButton(className: string, label: string, act: () => void, announcement: string) {
    const press = () => {
      act()
      setText(announcer, announcement)
      waitlist.querySelector('button')?.focus()
    }
    return button({ class: className, 'data-key': 'waitlist' }, press, label)
  }

  // Takes one of three shapes: a card for a client already waiting, a row below open times, or a
  // larger box with its own title when there are none. Until times are loaded, only the card can
  // appear.
  function waitlistBox(hasTimes: boolean): Child {
    if (step.onWaitlist()) {
      const title = h('p', 'kivo-book__wl-title', icon('check'), WAITLIST_COPY.title(state.day))
      const leave = waitlistButton('kivo-book__wl-link', WAITLIST_COPY.leave, step.leaveWaitlist, WAITLIST_COPY.left)
      return h(
        'div',
        'kivo-book__waitlist',
        h('div', 'kivo-book__wl-card', title, h('p', 'kivo-book__wl-note', WAITLIST_COPY.note), leave),
      )
    }
    if (step.times.load !== 'loaded') return null
    const join = waitlistButton(
      'kivo-book__wl-join',
      WAITLIST_COPY.join,
      step.joinWaitlist,
      WAITLIST_COPY.joined(state.day),
    )
    if (hasTimes)
      return h(
        'div',
        'kivo-book__waitlist kivo-book__waitlist--row',
        h('p', 'kivo-book__wl-lead', WAITLIST_COPY.noneWork),
        join,
      )
    const title = h(
      'p',
      'kivo-book__wl-empty-title',
      state.day ? BOOKING_COPY.noTimesOn(state.day) : BOOKING_COPY.noDays,
    )
    return h(
      'div',
      'kivo-book__waitlist kivo-book__waitlist--empty',
      title,
      h('p', 'kivo-book__wl-note', WAITLIST_COPY.offer),
      join,
    )
  }

  function drawChoiceBars() {
    // A choice needs at least two providers: two give three buttons with "anyone" first, while one
    // gives an empty list, which hides the group. "Anyone" has the value '', matched below by
    // turning a null provider into ''.
    const people =
      (state.providers?.length ?? 0) > 1 ? [{ sub: '', name: BOOKING_COPY.anyone }, ...(state.providers ?? [])] : []
    providerPlace.hidden = state.providers !== null
    providers.show(
      BOOKING_COPY.provider,
      people.map(({ sub, name }) => wordOption(sub, name, step.pickProvider)),
      state.provider ?? '',
    )
    visitTypes.show(
      BOOKING_COPY.visitType,
      step.visitTypes.map((type) => wordOption(type, BOOKING_COPY.modalities[type] ?? type, step.pickVisitType)),
      state.visitType,
    )
  }

  function draw() {
    const { day } = state
    const waiting = hasWaitlist && step.onWaitlist()
    // A waiting client is shown no times, and the empty list hides the group.
    const slots = waiting ? [] : step.offeredTimes()
    // Days not asked about yet are missing from the map and count as not full. Without a waitlist
    // no day is marked.
    const isFull = (one: string) => hasWaitlist && step.times.full.get(one) === true
    drawChoiceBars()
    days.show(
      BOOKING_COPY.day,
      step.days.map((one) => dayOption(step, one, isFull(one), hasWaitlist)),
      day,
    )
    setText(notice, waiting ? '' : noticeText(step, hasWaitlist))
    // Must follow the notice, whose new text it reads. The heading appears only with something to
    // head: times, a notice or the waiting card. For an empty day with a waitlist it stays blank,
    // as the box's title names the day.
    setText(dayHeading, day && (waiting || slots.length > 0 || notice.textContent) ? longDay(day) : '')
    times.show(
      day ? BOOKING_COPY.timesOn(day) : '',
      slots.map((slot) => timeOption(step, slot)),
      step.chosen()?.start,
    )
    redraw(waitlist, hasWaitlist && waitlistBox(slots.length > 0))
    status.className = classes(
      'kivo-book__status',
      (state.status === 'taken' || state.status === 'tooManyTries') && 'kivo-book__status--error',
    )
    setText(status, statusText(step))
  }

  root.append(
    providerPlace,
    providers.node,
    visitTypes.node,
    days.node,
    dayHeading,
    times.node,
    notice,
    waitlist,
    status,
    announcer,
  )
  step.start()
  return root
}

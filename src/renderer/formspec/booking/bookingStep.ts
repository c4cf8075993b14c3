// The behaviour of a booking step in both looks. The answer is the only record of what is chosen, so that the step
// always shows what would be sent, also after the form was drawn again.
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { linkedCalendarId } from '#shared/schedule/bookingStep.ts'
import { addDay } from '#shared/time/day.ts'
import { oneOf, recordOf, textOrNull } from '#shared/values/read.ts'
import { createLatest } from '#ui/createLatest.ts'

import { bookableDates, calendarDays, dayOfSlot, slotsFromHours } from './bookableDays.ts'
import { clockNotes } from './bookingCopy.ts'
import {
  holdFailureOf,
  isWaitlistValue,
  slotIn,
  visitOptions,
  type BookingClinician,
  type BookingSlot,
} from './bookingValue.ts'
import { createDayTimes, type SlotSource } from './dayTimes.ts'

const REFRESH_MS = 30_000

export type BookingStatus = 'holding' | 'held' | 'selected' | 'tooManyTries' | 'taken' | null
export type BookingStep = ReturnType<typeof createBookingStep>

/** `draw` is called after every change, from `start` on. */
export function createBookingStep(
  { id, scheduling_config: config }: ElementOf<'scheduling'>,
  context: RenderContext,
  root: HTMLElement,
  draw: () => void,
) {
  const { fetchSlots, holdSlot, releaseSlot, fetchClinicians } = context
  const classic = context.look !== 'client-v2'
  const answer = () => recordOf(context.values[id])
  const chosen = () => slotIn(answer())
  const onWaitlist = () => isWaitlistValue(answer())

  // A linked step has only a copy of its calendar's hours, from the day on which it was linked.
  const isLinked = linkedCalendarId(config) !== null && fetchSlots !== undefined
  const ownDays = isLinked ? [] : bookableDates(config)
  const visitKinds = visitOptions(config)
  const visitTypes = visitKinds.length > 1 ? visitKinds : []
  const offersProviders = (config.clinician_subs?.length ?? 0) > 1
  const earlierPick = chosen()

  function firstDay(): string | null {
    const before = earlierPick ? dayOfSlot(earlierPick) : textOrNull(answer().waitlist_date)
    return isLinked ? before : (oneOf(ownDays, before) ?? ownDays[0] ?? null)
  }

  const state = {
    day: firstDay(),
    // The only type isn't asked about. Without it in the answer, nobody would learn that the client comes by video.
    visitType: oneOf(visitKinds, answer().modality) ?? visitKinds[0],
    provider: (offersProviders && textOrNull(answer().clinician_sub)) || undefined,
    /** Null while they load. */
    providers: (offersProviders && fetchClinicians ? null : []) as BookingClinician[] | null,
    status: (earlierPick && (answer().hold_id ? 'held' : 'selected')) as BookingStatus,
  }

  // Without holds, the times are a preview's samples, on any clock.
  const isAway = holdSlot !== undefined && clockNotes(Date.now(), config) !== null
  const source: SlotSource = async (range) => {
    if (fetchSlots && isAway && range.from === range.to) {
      // The service counts by the practice's days, and the client reads their own.
      const around = { from: addDay(range.from, -1), to: addDay(range.to) }
      const slots = await fetchSlots(id, around, state.provider)
      return slots.filter((slot) => dayOfSlot(slot) === range.from)
    }
    if (fetchSlots) return fetchSlots(id, range, state.provider)
    return classic ? slotsFromHours(config, range.from) : []
  }
  const times = createDayTimes(source, timesChanged)
  const startChoice = createLatest()

  function loadDay(quietly = false) {
    if (state.day) void times.loadDay(state.day, quietly)
  }

  function timesChanged() {
    const { days: found, full } = times.state
    if (!state.day && found.length > 0) {
      state.day = found.find((day) => !full.get(day)) ?? found[0] ?? null
      loadDay()
    }
    draw()
  }

  function loadTimes() {
    if (isLinked) void times.findDays(calendarDays())
    else if (!classic && config.waitlist_enabled && fetchSlots) void times.loadFullDays(ownDays)
    loadDay()
  }

  function write(value: Record<string, unknown>, status: BookingStatus) {
    state.status = status
    context.updateValue(id, value)
    draw()
  }

  let releases: Promise<unknown> = Promise.resolve()
  /** Settles after the earlier releases too, or a time could be refused for the client's own former hold. */
  function release(holdId: unknown): Promise<unknown> {
    // A hold that can't be released lapses by itself.
    if (typeof holdId === 'string') releases = Promise.allSettled([releases, releaseSlot?.(holdId)])
    return releases
  }

  /** Replaces the answer, which outdates a hold that is still under way. */
  function choose(value: Record<string, unknown>, status: BookingStatus = null) {
    const isNewest = startChoice()
    const released = release(answer().hold_id)
    write(value, status)
    return { isNewest, released }
  }

  function timeAnswer(slot: BookingSlot) {
    const provider = state.provider ?? slot.clinician_sub ?? null
    const name = state.providers?.find(({ sub }) => sub === provider)?.name ?? null
    return {
      ...(state.visitType && { modality: state.visitType }),
      slot_start: slot.start,
      slot_end: slot.end,
      ...((!classic || holdSlot) && { clinician_sub: provider }),
      ...(!classic && { clinician_name: name }),
      client_timezone: new Intl.DateTimeFormat().resolvedOptions().timeZone,
    }
  }

  async function pickTime(slot: BookingSlot) {
    const fallback = onWaitlist() ? answer() : {}
    const { isNewest, released } = choose(timeAnswer(slot), holdSlot ? 'holding' : 'selected')
    await released
    if (!holdSlot || !isNewest()) return
    try {
      const { hold_id, expires_at } = await holdSlot(id, slot)
      if (isNewest() && root.isConnected) write({ ...answer(), hold_id, expires_at }, 'held')
      else await release(hold_id)
    } catch (error) {
      if (!isNewest()) return
      const failure = holdFailureOf(error)
      // After any other failure the time may well be free. The host decides when the form is sent.
      write(failure ? fallback : answer(), failure ?? 'selected')
      if (failure === 'taken') loadDay()
    }
  }

  function startPick(slot: BookingSlot) {
    const picking = pickTime(slot).finally(() => context.underWay.delete(picking))
    context.underWay.add(picking)
  }

  /** A hidden time isn't sent, so its hold would only keep others from it. When it shows again, it is held anew. */
  function onShown(shown: boolean) {
    const slot = chosen()
    if (!slot || !holdSlot) return
    const { hold_id: _hold, expires_at: _expires, ...rest } = answer()
    if (shown) startPick(slot)
    else void choose(rest)
  }

  function pickDay(day: string) {
    state.day = day
    if (!classic && onWaitlist()) write({ ...answer(), waitlist_date: day }, null)
    loadDay()
  }

  function pickProvider(sub: string) {
    state.provider = sub || undefined
    const { clinician_sub: _former, ...rest } = answer()
    if (onWaitlist()) choose({ ...rest, ...(sub && { clinician_sub: sub }) })
    else if (chosen()) choose({})
    loadTimes()
    draw()
  }

  function pickVisitType(type: string) {
    state.visitType = oneOf(visitTypes, type) ?? undefined
    if (classic || Object.keys(answer()).length > 0) context.updateValue(id, { ...answer(), modality: type })
    draw()
  }

  /** The chosen time is always among them: to the source, a time that this client holds is taken. */
  function offeredTimes(): BookingSlot[] {
    const [{ slots, load }, picked] = [times.state, chosen()]
    if (
      !picked ||
      load !== 'loaded' ||
      dayOfSlot(picked) !== state.day ||
      slots.some(({ start }) => start === picked.start)
    )
      return slots
    return [...slots, picked].toSorted((one, other) => Date.parse(one.start) - Date.parse(other.start))
  }

  /** Whoever books from elsewhere would come by their own clock. */
  function zoneNote(): string {
    const start = chosen()?.start ?? times.state.slots[0]?.start
    return (isAway && start && clockNotes(Date.parse(start), config)?.times) || ''
  }

  async function loadProviders() {
    const providers = await fetchClinicians?.(id).catch(() => [])
    state.providers = providers ?? []
    draw()
  }

  function start() {
    context.onShown.set(id, onShown)
    draw()
    loadTimes()
    if (!state.providers) void loadProviders()
    if (!fetchSlots || !(state.day || isLinked)) return
    const refresh = setInterval(() => {
      if (!root.isConnected) clearInterval(refresh)
      else if (!state.day) loadTimes()
      // Without the times, the keyboard would lose its place, and a tap would land on what moves up from below.
      else if (classic || !(chosen() || onWaitlist())) loadDay(true)
    }, REFRESH_MS)
  }

  return {
    get days() {
      return isLinked ? times.state.days : ownDays
    },
    visitTypes,
    offersProviders,
    state,
    times: times.state,
    offeredTimes,
    zoneNote,
    chosen,
    onWaitlist,
    start,
    pickDay,
    pickProvider,
    pickVisitType,
    pickTime: startPick,
    joinWaitlist: () =>
      void choose({
        waitlist: true,
        waitlist_date: state.day,
        ...(state.provider && { clinician_sub: state.provider }),
      }),
    leaveWaitlist: () => void choose({}),
  }
}

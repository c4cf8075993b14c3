import { createListeners } from '#main/core/async/listeners.ts'

const DATE_RESOLUTION_MS = 1000

/**
 * The service's time, estimated from the `Date` header of its responses. Rows made on this computer carry it, so that they
 * sort correctly among the service's rows however wrong the local clock is.
 */
export function createServiceClock(localNow: () => number) {
  /** The range in which the true offset lies. Each response narrows it. */
  let range: { min: number; max: number } | null = null
  const responded = createListeners()

  /** `sentAt` is the local time at which the request left; call this as soon as the response is in. */
  function noteResponse(dateHeader: string | undefined, sentAt: number): void {
    const date = Date.parse(dateHeader ?? '')
    const seen = { min: date - localNow(), max: date + DATE_RESOLUTION_MS - sentAt }
    if (!(seen.min <= seen.max)) return
    const narrowed = range && { min: Math.max(range.min, seen.min), max: Math.min(range.max, seen.max) }
    // No overlap means that a clock has been set or has drifted, so older responses no longer count.
    range = narrowed && narrowed.min <= narrowed.max ? narrowed : seen
    responded.tell()
  }

  /** Service time minus local time. 0 before the first response, and while the local clock may be right. */
  function offsetMs(): number {
    if (!range || (range.min <= 0 && range.max >= 0)) return 0
    // The response was dated near its end, so a slow request says little about the upper bound.
    return Math.round(range.min + Math.min(range.max - range.min, DATE_RESOLUTION_MS) / 2)
  }

  return {
    noteResponse,
    onResponse: responded.add,
    offsetMs,
    now: (): number => localNow() + offsetMs(),
    /**
     * The earliest that the service can have dated something done at a local time, for finding what a request created.
     * Its records may carry whole seconds only.
     */
    earliestAt: (localTime: number): number =>
      Math.floor((localTime + (range?.min ?? 0)) / DATE_RESOLUTION_MS) * DATE_RESOLUTION_MS,
  }
}

export type ServiceClock = ReturnType<typeof createServiceClock>

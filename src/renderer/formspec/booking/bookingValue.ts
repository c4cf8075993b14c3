import type { SchedulingConfig } from '#shared/schedule/booking.ts'
import { safeVideoLink } from '#shared/schedule/videoLink.ts'
import { safeActionHref } from '#shared/values/links.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'

export interface BookingSlot {
  start: string
  end: string
  available: boolean
  /** Clients per time; 1 when absent. */
  capacity?: number
  slots_remaining?: number | null
  clinician_sub?: string
}

export interface BookingClinician {
  sub: string
  name: string
}

export interface SlotHold {
  hold_id: string
  expires_at: string
}

/** The step reaches no server itself. Days are the client's own, and a range includes both ends. */
export interface BookingCallbacks {
  fetchSlots?:
    | ((elementId: string, range: { from: string; to: string }, clinicianSub?: string) => Promise<BookingSlot[]>)
    | undefined
  /** Tells why it failed in its error's message: see `holdFailureOf`. */
  holdSlot?: ((elementId: string, slot: BookingSlot) => Promise<SlotHold>) | undefined
  releaseSlot?: ((holdId: string) => Promise<unknown>) | undefined
  fetchClinicians?: ((elementId: string) => Promise<BookingClinician[]>) | undefined
}

export const isWaitlistValue = (value: unknown): boolean => recordOf(value).waitlist === true

/** The time that an answer records. */
export function slotIn(value: unknown): BookingSlot | null {
  const { slot_start, slot_end, clinician_sub } = recordOf(value)
  const [start, provider] = [textOf(slot_start), textOrNull(clinician_sub)]
  if (Number.isNaN(Date.parse(start))) return null
  return { start, end: textOf(slot_end), available: true, ...(provider && { clinician_sub: provider }) }
}

export function holdFailureOf(error: unknown): 'tooManyTries' | 'taken' | null {
  const message = textOf(recordOf(error).message)
  if (/\b429\b|rate_limited|RATE_LIMITED|HOLD_LIMIT/.test(message)) return 'tooManyTries'
  return /409|conflict|SLOT_TAKEN/.test(message) ? 'taken' : null
}

export const videoLinkOf = (config: SchedulingConfig): string | null =>
  safeActionHref(safeVideoLink(config.video_link?.trim()))

/** Video is offered only when there is a link to send the client to. */
export const visitOptions = (config: SchedulingConfig) =>
  (config.modality_options ?? []).filter((type) => type !== 'virtual' || videoLinkOf(config))

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { readDialled } from '#shared/clients/phone.ts'

/** Opens any path that `resolveNavPath` understands. */
export const navigateTo = (path: string): void => tellPages('kivo-navigate', path)

/** Without a line, the dialer takes the one last called from. */
export function openDialer(number = '', lineId: string | null = null): void {
  const dialled = readDialled(number)
  // Cut to ten digits, a number abroad would be a stranger's here.
  if (dialled.kind === 'abroad') tellPages('kivo-call-not-allowed', { number: dialled.number, lineId })
  else tellPages('kivo:open-dialer', { number, lineId })
}

/** Where the practice registers for texting, and sees how far that is. */
export const TEXTING_PATH = kivoConfig.practiceScope
  ? '/settings?tab=practice-details&focus=texting'
  : '/lines?texting=1'

export const EMAIL_SETTINGS_PATH = '/settings?tab=email'
export const AUTOMATIONS_PATH = '/forms/automations'

/** A contact, by id: family members may share a number. */
export const contactPath = (personId: string): string => `/contacts/${encodeURIComponent(`person:${personId}`)}`
/** An answered form. By the form's id, the inbox can say who else has it. */
export const submissionPath = (submissionId: string, formId: string | null): string =>
  `/forms/inbox/${[submissionId, ...(formId ? [formId] : [])].map((id) => encodeURIComponent(id)).join('/')}`
/**
 * The client's texts. Whoever reached one of the lines, or has a visit there, is answered from that one, if it can text. Null
 * where no line is concerned.
 */
export const textsPath = (phone: string, lineId: string | null | undefined): string =>
  `/messages/${encodeURIComponent(phone)}${lineId ? `?${new URLSearchParams({ line: lineId })}` : ''}`
/** Exactly that conversation; a number alone leads to any of the client's. */
export const conversationPath = (conversationId: string): string => `/messages/${encodeURIComponent(conversationId)}`

/** Opens a call and starts its recording. */
export const playPath = (callId: string): string => `/calls?${new URLSearchParams({ call: callId, play: '1' })}`

/** The schedule, opened at one appointment. */
export function appointmentPath(appointmentId: string, startsAt: number | null): string {
  const at = startsAt === null ? {} : { at: new Date(startsAt).toISOString() }
  return `/schedule?${new URLSearchParams({ appointment: appointmentId, ...at })}`
}

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { refusalIn } from '#renderer/textingRegistration/refusal.ts'
import { isCampaignRetry, wasCampaignSubmitted, type TextingFee } from '#shared/lines/textingRegistration.ts'
import type { PracticeSpecialty } from '#shared/practice/businessDetails.ts'

export interface Submission {
  lineId: string
  /** Only when the practice's type was changed. */
  specialty: PracticeSpecialty | null
  saveBusiness: () => Promise<void>
  content: Record<string, string>
  /** What the person agreed to pay; the service refuses any other amount. */
  feeCents: number
}

export type CampaignOutcome =
  | { kind: 'submitted' }
  | { kind: 'alreadySubmitted' | 'keptBack'; message: string }
  /** Null when the new fee couldn't be read. */
  | { kind: 'feeChanged'; fee: TextingFee | null }
  | { kind: 'inProgress' | 'notArrived' | 'unsure' }
  | { kind: 'unavailable'; message: string | null }
  | { kind: 'refused'; message: string; confirmAgain: boolean }

/** Never rejects: whatever happens has to be told apart, since a second submission may cost a second fee. */
export async function submitCampaign(submission: Submission): Promise<CampaignOutcome> {
  const { lines } = window.kivo
  const { lineId, specialty, content, feeCents } = submission
  try {
    // The registration doesn't depend on the practice's type.
    if (specialty) await beforeSending(lines.saveBusinessInfo({ specialty }).catch(() => {}))
    await beforeSending(submission.saveBusiness())
    const { ok, message, already_submitted } = await lines.submit10dlc(lineId, content, feeCents)
    if (already_submitted) return { kind: 'alreadySubmitted', message }
    return ok ? { kind: 'submitted' } : { kind: 'keptBack', message }
  } catch (error) {
    return outcomeOf(error, lineId)
  }
}

async function outcomeOf(error: unknown, lineId: string): Promise<CampaignOutcome> {
  const { code, message, unknown } = refusalIn(error)
  switch (code) {
    case 'FEE_CONFIRMATION_REQUIRED':
      return { kind: 'feeChanged', fee: await window.kivo.lines.getTextingFee(lineId).catch(() => null) }
    case 'SUBMISSION_IN_PROGRESS':
      return { kind: 'inProgress' }
    case 'TOLL_FREE_TEXTING_NOT_SUPPORTED':
      return { kind: 'unavailable', message: message || null }
    case 'BRAND_NEEDS_REVIEW': {
      const contact = `We couldn't verify your business registration. Please contact ${kivoConfig.supportEmail}.`
      return { kind: 'refused', message: message || contact, confirmAgain: false }
    }
  }
  if (unknown) return lookForSubmission(lineId)
  return {
    kind: 'refused',
    message: message || 'Submission failed',
    confirmAgain: code === 'BUSINESS_INFO_INCOMPLETE',
  }
}

/** After a lost answer: asks the service whether the campaign has arrived. */
export async function lookForSubmission(lineId: string): Promise<CampaignOutcome> {
  const state = await window.kivo.lines.refresh10dlc(lineId).catch(() => null)
  if (!state?.ok) return { kind: 'unsure' }
  const { campaign_status: status } = state
  return { kind: wasCampaignSubmitted(status) && !isCampaignRetry(status) ? 'submitted' : 'notArrived' }
}

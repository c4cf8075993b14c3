/*
 * Sends a toll-free verification and turns whatever happens into one TollFreeOutcome.
 * submitTollFree saves the business details, then submits; a failure goes to outcomeOf, which
 * sorts it by code. If the answer was lost, lookForVerification reads the record to find out
 * whether the submission got through. The dialog also calls that lookup on its own while the
 * result is still unsure.
 */
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { refusalIn } from '#renderer/textingRegistration/refusal.ts'
import type { TollFreeContent, TollFreeVerificationRecord } from '#shared/lines/textingRegistration.ts'

export interface TollFreeSubmission {
  lineId: string
  saveBusiness: () => Promise<void>
  content: TollFreeContent
  feeCents: number
  /** The time of the submission before this one. */
  submittedAt: string | null
}

export type TollFreeOutcome =
  | { kind: 'submitted' }
  | { kind: 'alreadySubmitted'; message: string }
  | { kind: 'feeChanged' | 'precheckFailed' | 'inProgress' | 'notArrived' | 'unsure' }
  | { kind: 'refused'; message: string; confirmAgain?: boolean; seconds?: number }

/** Never rejects: whatever happens has to be told apart, since a second submission may cost a second fee. */
export async function submitTollFree(submission: TollFreeSubmission): Promise<TollFreeOutcome> {
  const { lineId, content, feeCents } = submission
  try {
    // Must finish before the submission goes out. If saving fails, the submission is not sent and
    // the error is sorted like any other.
    await beforeSending(submission.saveBusiness())
    // A fee of 0 is passed as undefined, so an amount goes along only when there is something to
    // pay.
    const answer = await window.kivo.lines.submitTollFreeVerification(lineId, content, feeCents || undefined)
    return answer.already_submitted ? { kind: 'alreadySubmitted', message: answer.message } : { kind: 'submitted' }
  } catch (error) {
    return outcomeOf(error, submission)
  }
}

async function outcomeOf(error: unknown, submission: TollFreeSubmission): Promise<TollFreeOutcome> {
  const { code, message, unknown } = refusalIn(error)
  switch (code) {
    case 'FEE_CONFIRMATION_REQUIRED':
      return { kind: 'feeChanged' }
    case 'PRECHECK_FAILED':
      return { kind: 'precheckFailed' }
    case 'SUBMISSION_IN_PROGRESS':
      return { kind: 'inProgress' }
    case 'CARRIER_SUBMISSION_FAILED':
      return {
        kind: 'refused',
        message: message || 'The carriers didn’t accept the submission. Try again at no extra charge.',
        seconds: 8,
      }
  }
  // Comes after the known codes, since those are definite answers. Only a failure that leaves the
  // result open is worth looking up.
  if (unknown) return lookForVerification(submission)
  return {
    kind: 'refused',
    message: message || 'Submission failed. Please try again.',
    confirmAgain: code === 'BUSINESS_INFO_INCOMPLETE',
  }
}

/** After a lost answer: asks the service whether the details have arrived. */
export async function lookForVerification({
  lineId,
  submittedAt,
}: Pick<TollFreeSubmission, 'lineId' | 'submittedAt'>): Promise<TollFreeOutcome> {
  // A failed read counts as no record. The outcome is then `unsure`, because claiming `notArrived`
  // would invite a second submission.
  const record = await window.kivo.lines.getTollFreeVerification(lineId, false).catch(() => null)
  if (!record) return { kind: 'unsure' }
  return { kind: hasArrived(record, submittedAt) ? 'submitted' : 'notArrived' }
}

/**
 * A changed time tells a resubmission from the earlier one: if the record said null before and
 * carries a time now, the details arrived. The two stages count even when the time is the same.
 */
const hasArrived = ({ stage, submitted_at }: TollFreeVerificationRecord, before: string | null) =>
  stage === 'in_review' || stage === 'verified' || submitted_at !== before

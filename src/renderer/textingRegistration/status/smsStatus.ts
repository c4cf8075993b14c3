/*
 * Turns a line's registration fields into the words and tone that the cards and the dot show. The
 * stage functions from the shared module read the raw status; the tables here map a stage to a
 * tone or label, so the dot and the cards agree on colours. smsDot joins these for one line and
 * adds whom to ask where that helps.
 */
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import {
  campaignStage,
  TOLL_FREE_STAGE_LABEL,
  tollFreeStage,
  type CampaignStage,
  type TollFreeStage,
} from '#shared/lines/textingRegistration.ts'

export const ASK_ADMIN_FOR_TEXTING = 'Your practice’s owners and admins can set up texting.'

export type SmsTone = 'good' | 'refused' | 'waiting' | 'none'

export const CAMPAIGN_TONE: Readonly<Record<CampaignStage, SmsTone>> = {
  active: 'good',
  failed: 'refused',
  review: 'waiting',
  submitted: 'none',
  new: 'none',
}

const TOLL_FREE_TONE: Readonly<Record<TollFreeStage, SmsTone>> = {
  verified: 'good',
  rejected: 'refused',
  needs_info: 'waiting',
  in_review: 'waiting',
  new: 'none',
}

export const tollFreeTone = (stage: TollFreeStage): SmsTone => TOLL_FREE_TONE[stage]

/** The person could do something about it, if they were allowed to. */
export const needsAdmin = (stage: TollFreeStage): boolean => stage !== 'verified' && stage !== 'in_review'

const DOT_LABEL: Readonly<Record<CampaignStage, string>> = {
  active: 'SMS active',
  failed: 'SMS rejected',
  review: 'SMS under review',
  submitted: 'SMS not set up',
  new: 'SMS not set up',
}

export type SmsLine = Pick<
  LineRecord,
  'telnyx_number' | 'campaign_status' | 'sms_enabled' | 'toll_free_verification_status'
>

/** What the square on a line's card says, to someone who may register the number or to someone who may not. */
export function smsDot(line: SmsLine, mayRegister: boolean): { label: string; tone: SmsTone; tollFree: boolean } {
  // Gives the closing sentence only when something is left to do and this person may not do it.
  const ask = (needed: boolean) => (needed && !mayRegister ? `. ${ASK_ADMIN_FOR_TEXTING}` : '')
  if (isTollFreeE164(line.telnyx_number)) {
    const stage = tollFreeStage(line.toll_free_verification_status)
    // For "needs_info" this gives "SMS (toll-free): details needed".
    const words = `SMS (toll-free): ${TOLL_FREE_STAGE_LABEL[stage].toLowerCase()}`
    return { label: words + ask(needsAdmin(stage)), tone: tollFreeTone(stage), tollFree: true }
  }
  // VERIFIED counts as active here even while sms_enabled is still 0, so the dot is green before
  // texting is switched on.
  const stage = line.campaign_status === 'VERIFIED' ? 'active' : campaignStage(line)
  // Leaves "failed", "submitted" and "new", the stages where registering is the next step.
  const needed = stage !== 'active' && stage !== 'review'
  return { label: DOT_LABEL[stage] + ask(needed), tone: CAMPAIGN_TONE[stage], tollFree: false }
}

/*
 * Shows where a toll-free number's verification stands. The status word on the line becomes a
 * stage, and the stage picks tone, heading, hint and button from tables, some of them shared with
 * the dot on the line's card. The button calls onOpen whatever its label says, so the parent
 * decides what opens.
 */
import { Button } from 'antd'

import type { LineRecord } from '#shared/lines/lines.ts'
import {
  TOLL_FREE_STAGE_LABEL,
  TOLL_FREE_TEXTING_HINT,
  tollFreeStage,
  type TollFreeStage,
} from '#shared/lines/textingRegistration.ts'

import { CardBand, SmsCard } from './SmsCard.tsx'
import { ASK_ADMIN_FOR_TEXTING, needsAdmin, tollFreeTone } from './smsStatus.ts'

/**
 * Partial on purpose: "verified" has no entry, and a stage without a label gets no button.
 */
const BUTTONS: Readonly<Partial<Record<TollFreeStage, string>>> = {
  new: 'Review & Submit',
  rejected: 'Fix & Resubmit',
  needs_info: 'Update & Resend',
  in_review: 'Check Status',
}
const HINTS: Readonly<Record<TollFreeStage, string>> = {
  verified: 'This toll-free number is verified for texting.',
  rejected: 'The carriers didn’t approve texting for this number. Correct the details and resubmit.',
  needs_info: 'The carriers need more details. Update and resend them (no charge).',
  in_review: 'Carriers are reviewing the verification. This usually takes 1–2 weeks.',
  new: TOLL_FREE_TEXTING_HINT,
}

interface TollFreeSmsCardProps {
  line: LineRecord
  admin: boolean
  onOpen: () => void
}

export function TollFreeSmsCard({ line, admin, onOpen }: TollFreeSmsCardProps) {
  const stage = tollFreeStage(line.toll_free_verification_status)
  const rejected = stage === 'rejected'
  // Shown just for "rejected" and "needs_info", so a reason left on the line from an earlier round
  // stays hidden in the other stages.
  const reason = line.toll_free_verification_reason
  // Someone who isn't an admin gets no button in any stage. In "in_review" the sentence about
  // asking an admin is missing too, since needsAdmin is false there.
  return (
    <SmsCard
      tone={tollFreeTone(stage)}
      head={`SMS — ${TOLL_FREE_STAGE_LABEL[stage]} (toll-free)`}
      action={
        admin &&
        BUTTONS[stage] && (
          <Button size="small" type={stage === 'in_review' ? 'default' : 'primary'} danger={rejected} onClick={onOpen}>
            {BUTTONS[stage]}
          </Button>
        )
      }
    >
      <CardBand>
        <p>{HINTS[stage]}</p>
        {!admin && needsAdmin(stage) && <small>{ASK_ADMIN_FOR_TEXTING}</small>}
      </CardBand>
      {(rejected || stage === 'needs_info') && reason && (
        <CardBand title={rejected ? 'The carriers’ reason' : 'What they asked for'} urgent={rejected}>
          <p className="kivo-sms-card__reason">{reason}</p>
        </CardBand>
      )}
    </SmsCard>
  )
}

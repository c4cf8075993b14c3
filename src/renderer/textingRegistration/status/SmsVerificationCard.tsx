/*
 * Shows how far a line's registration for texting has come and offers the step that fits. A
 * toll-free number is handed to TollFreeSmsCard; for other numbers campaignStage reduces the
 * record to one stage, which picks the tone, heading, hint and buttons. The card changes nothing
 * itself: checking and submitting go to the parent through onRefresh and onSubmit.
 */
import { Button } from 'antd'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { campaignStage, type CampaignStage } from '#shared/lines/textingRegistration.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { FormattedReason } from './FormattedReason.tsx'
import { CardBand, SmsCard } from './SmsCard.tsx'
import { ASK_ADMIN_FOR_TEXTING, CAMPAIGN_TONE } from './smsStatus.ts'
import { TollFreeSmsCard } from './TollFreeSmsCard.tsx'

export interface SmsVerificationCardProps {
  line: LineRecord
  admin: boolean
  /**
   * Puts the Check Status button in its loading state and disables the Refresh link, so a check
   * isn't started twice from here.
   */
  refreshing: boolean
  onRefresh: () => void
  /** Opens the registration. */
  onSubmit: () => void
}

/**
 * Shared by the stages "submitted" and "new".
 */
const NOT_YET =
  "Calls and voicemail work without it. Texting needs a one-time carrier registration (fee shown before you submit), usually approved in 1–3 business days. Set it up whenever you're ready."
const HINTS: Readonly<Record<CampaignStage, string>> = {
  active: 'Your number is approved for sending text messages.',
  failed: 'Your campaign was not approved by the carrier. Review the issues below and resubmit.',
  review: 'Carriers are reviewing your submission. This typically takes 1-3 business days.',
  submitted: NOT_YET,
  new: NOT_YET,
}
/**
 * "submitted" is left out because its heading shows the line's own campaign_status instead. The
 * type makes the compiler ask for a heading when another stage is added.
 */
const HEADS: Readonly<Record<Exclude<CampaignStage, 'submitted'>, string>> = {
  active: 'Verified',
  failed: 'Not Approved',
  review: 'Under Review',
  new: 'Not Submitted',
}

/** In a line's settings: where its registration for texting stands. */
export function SmsVerificationCard({ line, admin, refreshing, onRefresh, onSubmit }: SmsVerificationCardProps) {
  // This has to come before campaignStage, since toll-free numbers are judged by their own
  // verification status. onSubmit becomes that card's onOpen, so its buttons all open the
  // registration.
  if (isTollFreeE164(line.telnyx_number)) return <TollFreeSmsCard line={line} admin={admin} onOpen={onSubmit} />
  const stage = campaignStage(line)
  // The stages in which an admin can submit. Others get the sentence about asking an admin instead
  // of the button.
  const open = stage === 'failed' || stage === 'new'
  // Anyone may check the status, but submitting takes an admin. A failed campaign without a reason
  // gets no second band, and so no Refresh link either. For example, a failed line with a reason
  // shows an admin "Fix & Resubmit", the hint and the band with the reason.
  return (
    <SmsCard
      tone={CAMPAIGN_TONE[stage]}
      head={`SMS — ${stage === 'submitted' ? line.campaign_status : HEADS[stage]}`}
      action={
        <>
          {(stage === 'review' || stage === 'submitted') && (
            <Button size="small" loading={refreshing} onClick={onRefresh}>
              Check Status
            </Button>
          )}
          {open && admin && (
            <Button size="small" type="primary" danger={stage === 'failed'} onClick={onSubmit}>
              {stage === 'failed' ? 'Fix & Resubmit' : 'Review & Submit'}
            </Button>
          )}
        </>
      }
    >
      <CardBand>
        <p>{HINTS[stage]}</p>
        {open && !admin && <small>{ASK_ADMIN_FOR_TEXTING}</small>}
        {stage === 'new' && admin && (
          <small>
            Make sure your{' '}
            <LinkButton onClick={() => tellPages('kivo-navigate', '/settings?tab=business')}>
              business verification
            </LinkButton>{' '}
            info is complete first.
          </small>
        )}
      </CardBand>
      {stage === 'failed' && line.campaign_status_reason && (
        <CardBand
          title="What needs to be fixed"
          urgent
          action={
            <LinkButton disabled={refreshing} onClick={onRefresh}>
              Refresh
            </LinkButton>
          }
        >
          <FormattedReason text={line.campaign_status_reason} />
        </CardBand>
      )}
    </SmsCard>
  )
}

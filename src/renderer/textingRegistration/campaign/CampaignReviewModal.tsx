/*
 * Chooses what the texting registration dialog shows for one line: a notice that texting isn't
 * available, the type picker, the review form or the closing message. Toll-free numbers are turned
 * away before any registration state exists. For other numbers useCampaign holds the state, and
 * its step and unavailable values steer the choice here. Closing after a successful submission
 * reports through onSubmitted, while the other ways out use onClose.
 */
import { Button } from 'antd'

import {
  BusinessUnread,
  Buttons,
  RegistrationDialog,
  StepTrail,
} from '#renderer/textingRegistration/RegistrationParts.tsx'
import { FormattedReason } from '#renderer/textingRegistration/status/FormattedReason.tsx'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { isCampaignRetry, TOLL_FREE_TEXTING_HINT } from '#shared/lines/textingRegistration.ts'
import { Banner } from '#ui/Banner.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

import { CampaignForm } from './CampaignForm.tsx'
import { SpecialtyPicker } from './SpecialtyPicker.tsx'
import { useCampaign, type CampaignOf } from './useCampaign.ts'

const TITLE = 'SMS Campaign Setup'

/** Registers a local number for texting. It is mounted while it is open. */
export function CampaignReviewModal(props: CampaignOf) {
  const { id, telnyx_number: number } = props.line
  // Returns before Registration is mounted, so the fee and the opt-in wording aren't requested for
  // a toll-free number.
  if (isTollFreeE164(number)) return <Unavailable text={TOLL_FREE_TEXTING_HINT} onClose={props.onClose} />
  // Another line or number gives another key, so React starts a fresh registration and doesn't
  // carry over typed texts, the tick or the picked type.
  return <Registration key={`${id}|${number}`} {...props} />
}

const Unavailable = ({ text, onClose }: { text: string; onClose: () => void }) => (
  <RegistrationDialog title={TITLE} width={680} onClose={onClose}>
    <Banner tone="info" title="Texting isn't available on this number">
      {text}
    </Banner>
    <Buttons>
      <Button onClick={onClose}>Close</Button>
    </Buttons>
  </RegistrationDialog>
)

/**
 * The texts and the tick live in useCampaign at this level, so they outlast the switch between
 * picker and form.
 */
function Registration(props: CampaignOf) {
  const { line, onClose, onSubmitted } = props
  const campaign = useCampaign(props)
  const { step, business, unavailable, submitting } = campaign

  // Tested before unavailable, so a finished submission is still confirmed if texting is reported
  // as unavailable as well.
  if (step === 'success') return <Submitted onDone={onSubmitted} />
  if (unavailable) return <Unavailable text={unavailable} onClose={onClose} />
  // Nothing can be picked or edited until the stored business details have been read, because they
  // decide the first step and fill the texts. If that read fails, the retry notice stands above
  // the step and the person can still go on.
  return (
    <RegistrationDialog
      title={TITLE}
      width={680}
      view={step}
      busy={submitting}
      typed={campaign.typed}
      onClose={onClose}
    >
      <StepTrail steps={['Type', 'Review', 'Submit']} current={step === 'pick' ? 'Type' : 'Review'} />
      {isCampaignRetry(line.campaign_status) && line.campaign_status_reason && (
        <Banner tone="urgent" title="Why your last submission was rejected">
          <FormattedReason text={line.campaign_status_reason} />
        </Banner>
      )}
      {business.stored.loading ? (
        <SkeletonList rows={4} />
      ) : (
        <>
          {business.stored.failed && <BusinessUnread onRetry={business.stored.again} />}
          {step === 'pick' ? (
            <SpecialtyPicker onPick={campaign.pick} />
          ) : (
            <CampaignForm campaign={campaign} status={line.campaign_status} onClose={onClose} />
          )}
        </>
      )}
    </RegistrationDialog>
  )
}

/**
 * Its close handler and its button both call onDone, so the caller learns of the submission
 * whichever way the dialog is left.
 */
const Submitted = ({ onDone }: { onDone: () => void }) => (
  <RegistrationDialog title="Campaign Submitted" done width={680} onClose={onDone}>
    <p>
      Your SMS campaign has been submitted for carrier review. This typically takes 1 to 3 business days.
      <br />
      You can check the status anytime from your line settings.
    </p>
    <Buttons>
      <Button type="primary" onClick={onDone}>
        Done
      </Button>
    </Buttons>
  </RegistrationDialog>
)

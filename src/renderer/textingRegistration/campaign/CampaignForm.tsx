/*
 * Renders the review step of a texting registration: the business details, the campaign's texts,
 * the fee and the final confirmation. State and actions come from the campaign object, so typing,
 * leaving a field, ticking the box and submitting call back into it and the next render shows the
 * result. Five texts can be edited, while the opt-in wording and the payment sample are read-only
 * and follow the state of the opt-in preview. Submitting opens up once no blocker is left and no
 * earlier submission is in doubt.
 */
import { Button, Checkbox } from 'antd'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { BusinessDetailsReview } from '#renderer/practice/details/BusinessDetailsReview.tsx'
import {
  Buttons,
  LongText,
  Passage,
  Section,
  StillMissing,
  SubmissionUnsure,
} from '#renderer/textingRegistration/RegistrationParts.tsx'
import { isCampaignRetry, noChargeText } from '#shared/lines/textingRegistration.ts'
import { SPECIALTY_LABELS } from '#shared/practice/businessDetails.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import { Banner } from '#ui/Banner.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { paymentSampleShown, TEXT_RULES, type EditedText } from './campaignRules.ts'
import { SPECIALTY_ICONS } from './SpecialtyPicker.tsx'
import type { Campaign } from './useCampaign.ts'

/**
 * The status is the line's campaign status. It chooses between first-time and resubmission wording
 * in the buttons and the fee banner.
 */
interface CampaignFormProps {
  campaign: Campaign
  status: string | null
  onClose: () => void
}

/**
 * Keeps no state of its own, so the edited texts survive when this form is swapped for the type
 * picker and shown again.
 */
export function CampaignForm({ campaign, status, onClose }: CampaignFormProps) {
  const { business, registered, optIn, optInTemplate, feeCents, submitting, blockers, unsure } = campaign
  // Until the service's own wording is known, the passages get the filled-in template. In the
  // blocked state neither passage that uses it is rendered.
  const wording = optIn.kind === 'server' ? optIn : optInTemplate
  // Empty for the blocked and fallback views, which leaves the third sample out below. While
  // loading or after an error it holds the template's text.
  const paymentSample = paymentSampleShown(optIn, optInTemplate)

  // Called as a function, not rendered as a component: a component type created anew on each
  // render would make React remount the field, and the person would lose focus while typing.
  // Leaving the field goes through campaign.leave, which lets its error show from then on.
  const text = (name: EditedText) => (
    <LongText
      label={TEXT_RULES[name].label}
      hint={TEXT_RULES[name].hint}
      max={TEXT_RULES[name].max}
      placeholder={TEXT_RULES[name].placeholder}
      error={campaign.errorOf(name) ?? false}
      value={campaign.texts[name]}
      onChange={(value) => campaign.edit(name, value)}
      onBlur={() => campaign.leave(name)}
    />
  )
  // While a submission is unsure, the checkbox and the submit button are locked and the person can
  // check on it instead, since sending again could cost a second fee. A fee of 0 and a fee not yet
  // known both give the label "Submit for review", but the unknown one also adds a blocker, so the
  // button stays disabled.
  return (
    <>
      <ChosenSpecialty campaign={campaign} />
      <BusinessDetailsReview
        value={business.value}
        onChange={business.change}
        registered={registered}
        showErrors
        requireWebsite={false}
      />
      <Section title="Campaign Details">
        {text('description')}
        {optIn.kind === 'error' && (
          <Banner tone="info" action="Retry" onAction={campaign.readOptInAgain}>
            Couldn't load Kivo's wording. The text below is close to what Kivo sends.
          </Banner>
        )}
        {optIn.kind === 'blocked' ? (
          <Banner title="Add a consent form to register texting">
            {optIn.message}
            <br />
            You haven't been charged. Email {kivoConfig.supportEmail} if you need help.
          </Banner>
        ) : (
          <Passage
            label="How clients agree to texts"
            hint={
              optIn.kind === 'fallback'
                ? 'Kivo writes the final wording from your opt-in page when you submit.'
                : 'Kivo writes this from your opt-in page so carriers accept it.'
            }
            text={wording.messageFlow}
            loading={optIn.kind === 'loading'}
          />
        )}
      </Section>
      <Section
        title="Sample Messages"
        note="Realistic examples of texts your practice would send. Include your practice name."
      >
        {text('sample1')}
        {text('sample2')}
        {paymentSample && (
          <Passage
            label="Sample message 3"
            hint="A payment request. Kivo adds it so your registration also covers payment requests and receipts."
            text={paymentSample}
            loading={optIn.kind === 'loading'}
          />
        )}
      </Section>
      <Section
        title="Auto-Response Messages"
        note="Sent automatically when someone texts HELP, STOP, or subscribes. Must include your practice name and contact info."
      >
        {text('helpMessage')}
        {optIn.kind !== 'blocked' && (
          <Passage
            label="Opt-in confirmation"
            hint={
              optIn.kind === 'fallback'
                ? 'Kivo sends this when a client agrees to texts. Kivo sets the final wording when you submit.'
                : 'Kivo sends this when a client agrees to texts, with the lines carriers require.'
            }
            text={wording.optinMessage}
            loading={optIn.kind === 'loading'}
          />
        )}
        {text('optoutMessage')}
      </Section>
      <Fee campaign={campaign} status={status} />
      {unsure && <SubmissionUnsure busy={campaign.look.busy} onCheck={campaign.look.run} />}
      <Checkbox
        checked={campaign.confirmed}
        disabled={submitting || unsure}
        onChange={({ target }) => campaign.confirm(target.checked)}
      >
        I've checked the business details and texting content above; they're accurate and match our IRS records.
      </Checkbox>
      {!submitting && !unsure && <StillMissing to="submit" steps={blockers} />}
      <Buttons>
        <Button disabled={submitting} onClick={onClose}>
          {isCampaignRetry(status) ? 'Cancel' : 'Not now'}
        </Button>
        <Button
          type="primary"
          disabled={blockers.length > 0 || unsure}
          loading={submitting}
          onClick={() => campaign.submit()}
        >
          {feeCents ? `Pay ${moneyWords(feeCents)} and submit` : 'Submit for review'}
        </Button>
      </Buttons>
    </>
  )
}

/**
 * Changing the type is closed off while submitting, because the submission already carries the
 * type chosen before.
 */
function ChosenSpecialty({ campaign: { specialty, submitting, pickAgain } }: { campaign: Campaign }) {
  // Covers the case where no type is picked or saved, and narrows the type for the two lookups
  // below.
  if (!specialty) return null
  // The capital letter matters: JSX treats a lower-case tag as an HTML element.
  const Icon = SPECIALTY_ICONS[specialty]
  return (
    <p className="kivo-registration__chosen">
      <Icon size={18} />
      {SPECIALTY_LABELS[specialty].label}
      <LinkButton label="Change the type of practice" disabled={submitting} onClick={pickAgain}>
        Change
      </LinkButton>
    </p>
  )
}

/**
 * The checks run from least to most known: failed, still unknown, free, and finally an amount to
 * charge.
 */
function Fee({ campaign: { fee, feeCents }, status }: { campaign: Campaign; status: string | null }) {
  // Comes before the null check, as a failed first read also leaves no amount and would otherwise
  // look as if it were still under way.
  if (fee.failed)
    return (
      <Banner tone="urgent" action="Retry" onAction={fee.again}>
        Couldn't load the registration fee.
      </Banner>
    )
  // Compared with null, not tested for truth, so that a fee of 0 reaches the next line.
  if (feeCents === null) return <Banner tone="info">Checking the registration fee…</Banner>
  if (feeCents === 0) return <Banner tone="info">{noChargeText(status)}</Banner>
  const price = moneyWords(feeCents)
  return (
    <Banner>
      {isCampaignRetry(status)
        ? `Your card on file will be charged ${price} now to resubmit after the carriers' rejection.`
        : `Your card on file will be charged ${price} now: the one-time texting setup fee (US carrier registration). If the carriers reject the registration, each resubmission costs $20.`}
    </Banner>
  )
}

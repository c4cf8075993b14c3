/*
 * Renders the form on which a practice reviews, checks and submits the details for texting on a
 * toll-free number. All state sits in `setup`, which comes from useTollFree; the components here
 * keep none of their own and hand edits, blurs and button presses back to it. Once a check of the
 * present details has passed, the fee, the confirmation box and the submit button appear. A later
 * edit makes that result stale, so the form falls back to the check button. First submissions and
 * those sent back by the carriers share this form, with `stage` choosing the words.
 */
import { Button, Checkbox, Input, Select } from 'antd'

import { BusinessDetailsReview } from '#renderer/practice/details/BusinessDetailsReview.tsx'
import {
  BusinessUnread,
  Buttons,
  LongText,
  Section,
  StepTrail,
  StillMissing,
  SubmissionUnsure,
} from '#renderer/textingRegistration/RegistrationParts.tsx'
import type { TollFreeForm as Form } from '#shared/lines/textingRegistration.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import { Banner } from '#ui/Banner.tsx'
import { Field, FieldPair } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

import { CheckResult } from './CheckResult.tsx'
import { OptInSection } from './OptInSection.tsx'
import { USE_CASE_LABELS, volumeLabel } from './tollFreeRules.ts'
import type { TollFreeSetup } from './useTollFree.ts'

interface TollFreeFormProps {
  setup: TollFreeSetup
  number: string
  onClose: () => void
}

/**
 * The two excluded fields hold lists. What remains is text, so `form[name]` can go straight into
 * an input as its value. A new field of another type in the form has to be excluded here too.
 */
type TextName = Exclude<keyof Form, 'opt_in_methods' | 'opt_in_image_urls'>

export function TollFreeForm({ setup, number, onClose }: TollFreeFormProps) {
  const { record, business, registered, form, edit, leave, errorOf } = setup
  const { stage, reason, options } = record

  // Builds a dropdown from values the service offers in `options`. An empty string in the form
  // becomes null, so that Select treats the field as not chosen instead of looking for an option
  // ''. No `leave` is called here, unlike in the text fields, so leaving the dropdown open and
  // unanswered does not bring up its error; pressing the check button does.
  const select = (
    name: 'use_case' | 'message_volume',
    label: string,
    values: string[],
    words: (v: string) => string,
  ) => (
    <Field label={label} error={errorOf(name)}>
      {({ id, status }) => (
        <Select
          id={id}
          status={status}
          options={values.map((value) => ({ value, label: words(value) }))}
          value={form[name] || null}
          onChange={(value: string) => edit({ [name]: value })}
        />
      )}
    </Field>
  )
  // Builds a multi-line field. `max` is only what the field itself is told; the limit that blocks
  // a check is in tollFreeFormErrors, so the numbers passed below (500, and 480 for the samples)
  // must stay equal to the ones there. Blur calls `leave`, which lets the field's error show from
  // then on.
  const long = (name: TextName, label: string, max: number, hint?: string) => (
    <LongText
      label={label}
      max={max}
      hint={hint}
      error={errorOf(name)}
      value={form[name]}
      onChange={(value) => edit({ [name]: value })}
      onBlur={() => leave(name)}
    />
  )
  // Single-line counterpart of `long`. Spreading `control` gives the input what Field hands out,
  // and has to come before the handlers so that the ones written here win.
  const short = (name: TextName, label: string) => (
    <Field label={label} error={errorOf(name)}>
      {(control) => (
        <Input
          {...control}
          value={form[name]}
          onChange={({ target }) => edit({ [name]: target.value })}
          onBlur={() => leave(name)}
        />
      )}
    </Field>
  )

  // The carriers' reason is shown for just the two stages that send the details back, since a
  // reason in another stage would ask for nothing. The unread-business notice is left out for a
  // registered business, whose details are not saved from here. The section ids `tf-business`,
  // `tf-texts` and `tf-contact` are the targets named in CHECK_SECTION, so renaming one means
  // changing both. A use case without an entry in USE_CASE_LABELS appears under its raw value.
  return (
    <>
      <StepTrail steps={['Review', 'Check', 'Submit']} current={setup.passed ? 'Check' : 'Review'} />
      <p>
        {`Carriers approve texting for ${number} once, usually within 1–2 weeks. We've filled everything in from your practice's details: review it, check it, and submit.`}
      </p>
      {stage === 'rejected' && reason && (
        <Banner tone="urgent" title="Why the carriers didn’t approve it">
          <span className="kivo-registration__lines">{reason}</span>
        </Banner>
      )}
      {stage === 'needs_info' && reason && (
        <Banner title="What the carriers asked for">
          <span className="kivo-registration__lines">{reason}</span>
        </Banner>
      )}
      {setup.blockers.map(({ code, message }) => (
        <Banner key={code}>{message}</Banner>
      ))}
      {business.stored.failed && !registered && <BusinessUnread onRetry={business.stored.again} />}
      <div id="tf-business">
        <BusinessDetailsReview
          value={business.value}
          onChange={business.change}
          registered={registered}
          showErrors
          requireWebsite
        />
        {!registered && (
          <Hint>
            Use your <strong>legal</strong> name exactly as on your IRS EIN letter (including LLC, PLLC or Inc.), and a
            website that's live and shows your practice's name.
          </Hint>
        )}
      </div>
      <OptInSection setup={setup} />
      <Section
        id="tf-texts"
        title="What you'll text"
        note="Prepared from your practice's details. Each names your practice and says how to opt out, as carriers require."
      >
        <FieldPair>
          {select('use_case', 'Main use', options.use_cases, (value) => USE_CASE_LABELS[value] ?? value)}
          {select('message_volume', 'Expected volume', options.volumes, volumeLabel)}
        </FieldPair>
        {long('description', 'How your practice uses texting', 500, 'Specific, and names your practice.')}
        {long('message_flow', 'How clients opt in', 500, 'Sent to the carriers with a link to your opt-in page.')}
        {long('sample1', 'Sample message 1', 480)}
        {long('sample2', 'Sample message 2', 480)}
        {long('help_message', 'HELP reply (optional)', 500, 'What someone who texts HELP should read.')}
        {long('optin_message', 'Opt-in confirmation (optional)', 500)}
      </Section>
      <Section
        id="tf-contact"
        title="Contact person"
        note="Someone at your practice the carriers can reach. Their phone can't be the number being set up."
      >
        <FieldPair>
          {short('contact_first_name', 'First name')}
          {short('contact_last_name', 'Last name')}
        </FieldPair>
        <FieldPair>
          {short('contact_email', 'Email')}
          {short('contact_phone', 'Phone')}
        </FieldPair>
      </Section>
      {setup.checks && <CheckResult checks={setup.checks} />}
      <Finish setup={setup} onClose={onClose} />
    </>
  )
}

/**
 * The end of the form: fee, confirmation, what is still missing, and the buttons. It takes no
 * `number`, as nothing down here names the line.
 */
function Finish({ setup, onClose }: Omit<TollFreeFormProps, 'number'>) {
  const { record, checks, passed, unsure, check, submit } = setup
  const { stage, fee_cents: fee } = record
  // Holds zero, one or two phrases, which StillMissing joins with " and ". They are hidden while a
  // blocker exists, because completing the fields would not let the user continue then.
  const missing = [
    ...(setup.businessValid ? [] : ['complete the business details']),
    ...(setup.formValid ? [] : ['complete the texting details']),
  ]
  // A fee of null (not known yet) and a fee of 0 both skip the payment wording. So a rejected
  // submission with a fee of 2000 cents gets the "Pay … and submit" label, while one with 0 gets
  // "Send updated details".
  const submitLabel = fee
    ? `Pay ${moneyWords(fee)} and submit`
    : stage === 'needs_info' || stage === 'rejected'
      ? 'Send updated details'
      : 'Submit for review'
  // `passed` decides between the check and the submit button. Their different keys make React
  // replace one with the other; without them the same button would change its action in place and
  // keep its focus and inner state. The checkbox is locked while submitting, and while it is
  // unknown whether the last submission arrived. For a new line the left button closes the dialog;
  // otherwise there is a status view to go back to.
  return (
    <>
      {passed && (
        <>
          <Fee setup={setup} />
          {unsure && <SubmissionUnsure busy={setup.look.busy} onCheck={setup.look.run} />}
          <Checkbox
            checked={setup.confirmed}
            disabled={submit.busy || unsure}
            onChange={({ target }) => setup.confirm(target.checked)}
          >
            The details are accurate, and our clients agree to texts as described on our opt-in page.
          </Checkbox>
        </>
      )}
      {setup.blockers.length === 0 && !check.busy && !submit.busy && (
        <StillMissing to="continue" steps={missing} last=" and " />
      )}
      <Buttons>
        <Button disabled={submit.busy} onClick={stage === 'new' ? onClose : setup.showStatus}>
          {stage === 'new' ? 'Not now' : 'Back'}
        </Button>
        {passed ? (
          <Button key="submit" type="primary" disabled={!setup.maySubmit} loading={submit.busy} onClick={submit.run}>
            {submitLabel}
          </Button>
        ) : (
          <Button key="check" type="primary" disabled={!setup.mayCheck} loading={check.busy} onClick={check.run}>
            {checks ? 'Check again' : 'Check details'}
          </Button>
        )}
      </Buttons>
    </>
  )
}

function Fee({ setup: { record, feeFailed, askFeeAgain } }: { setup: TollFreeSetup }) {
  const { stage, fee_cents: fee } = record
  // Null means the amount is not known yet, which must stay apart from 0, "nothing to pay". While
  // it is null, useTollFree keeps reading the record; `feeFailed` turns true when those reads are
  // used up, and Retry starts them over.
  if (fee === null)
    return feeFailed ? (
      <Banner tone="urgent" action="Retry" onAction={askFeeAgain}>
        Couldn't load the registration fee.
      </Banner>
    ) : (
      <Banner tone="info">Checking the fee…</Banner>
    )
  if (fee === 0)
    return (
      <Banner tone="info">
        {stage === 'needs_info' ? 'Answering the carriers’ question is free.' : 'Already paid; no charge.'}
      </Banner>
    )
  const charged = `Your card on file will be charged ${moneyWords(fee)} now`
  return (
    <Banner>
      {stage === 'rejected'
        ? `${charged} to resubmit after the carriers' decision.`
        : `${charged}: the one-time texting setup fee. If the carriers don't approve it, each resubmission costs $20.`}
    </Banner>
  )
}

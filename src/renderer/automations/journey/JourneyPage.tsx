/*
 * Lets Owners and Admins edit, test and switch the new client journey, and shows it read-only to
 * everyone else. The outer component loads the settings and the extras, and mounts the editor once
 * both are there. The editor draws its fields from the draft of `useJourney`, while the switch and
 * the sending word follow the saved record. Each edit passes through one local `change`, which
 * also drops the answer of the last test. The preview and the test both use the draft, so they
 * show text that isn't saved yet.
 */
import { Input, Select } from 'antd'
import { useState, type ReactNode } from 'react'

import './journeyPage.css'
import { readBookingPages, type BookingPage } from '#renderer/automations/bookingPages.ts'
import { readFormsClosedTo, useInquiryForms } from '#renderer/automations/inquiryForms.ts'
import { previewMessage, previewSubject } from '#renderer/automations/replyPreview.ts'
import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { AUTOMATIONS_PATH } from '#renderer/frame/shell/navigation.ts'
import { EmailCard } from '#renderer/practice/EmailCard.tsx'
import { JOURNEY_PROMISE } from '#renderer/practice/reminders/builtinWords.ts'
import { NotWorking } from '#renderer/practice/reminders/NotWorking.tsx'
import { usePracticeLook } from '#renderer/practice/usePracticeLook.ts'
import {
  MAX_REPLY_BODY,
  MAX_REPLY_SUBJECT,
  type JourneySettings,
  type JourneyTested,
} from '#shared/automations/clientJourney.ts'
import { SAMPLE_CLIENT } from '#shared/email/email.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { andList } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Field, Fields } from '#ui/Field.tsx'
import {
  CheckIcon,
  MailCheckIcon,
  MessageIcon,
  PersonPlusIcon,
  SendIcon,
  ShieldIcon,
  TeamIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { withStored } from '#ui/withStored.ts'

import { assigneeChoices, assigneeOf, LATER_STAGES } from './journeyWords.ts'
import { JOURNEY_KEY, useJourney } from './useJourney.ts'
import { useJourneySending } from './useJourneySending.ts'

/** Shown without whatever fails. */
async function readExtras() {
  // Each read catches its own failure, since one rejection would fail `Promise.all` and lose the
  // other answer too. Failed pages become null rather than an empty list, so the page can tell
  // "couldn't load" from "none published". A failed team becomes an empty list, which
  // `assigneeChoices` doesn't take as proof that someone left.
  const [bookingPages, team] = await Promise.all([
    readBookingPages().catch(() => null),
    window.kivo.team.members().catch(() => []),
  ])
  return { bookingPages, team }
}

type Extras = Awaited<ReturnType<typeof readExtras>>
type JourneyPageProps = Pick<ShellProps, 'admin' | 'session' | 'practiceName' | 'onNavigate'>

export function JourneyPage(props: JourneyPageProps) {
  // Null is an answer here: the server has no journey yet. It has to stay apart from data that
  // hasn't come, which shows the skeleton.
  const settings = useLoad({
    key: JOURNEY_KEY,
    load: () => window.kivo.clientJourney.getSettings(),
    live: { pollMs: false },
  })
  const extras = useLoad({ key: ['automations', 'journeyExtras'], load: readExtras })
  const back = () => props.onNavigate(AUTOMATIONS_PATH)
  // The editor needs both loads. With settings but no extras yet, this falls through and `content`
  // shows the skeleton, so the booking and team fields don't first appear empty and then fill in.
  if (settings.data && extras.data)
    return <Journey {...props} saved={settings.data} set={settings.set} extras={extras.data} onBack={back} />

  // Stands in until the editor can mount. A failed load is checked first, so it offers a retry
  // instead of saying that the journey isn't available.
  function content() {
    if (settings.failed)
      return (
        <LoadError
          what="the new client journey"
          text="Kivo couldn’t reach the server. The journey goes on as it was."
          onRetry={settings.reload}
        />
      )
    if (settings.data === null)
      return (
        <EmptyState
          icon={<PersonPlusIcon size={22} />}
          title="Not available yet"
          text="The new client journey isn’t on your Kivo server yet."
        />
      )
    return (
      <div className="kivo-card">
        <SkeletonList rows={4} label="Loading the new client journey" />
      </div>
    )
  }
  return (
    <CrumbPage crumb="Automations" title="New client journey" onBack={back}>
      {content()}
    </CrumbPage>
  )
}

interface JourneyProps extends JourneyPageProps {
  saved: JourneySettings
  /**
   * Puts the record a save returns into the loaded settings, so `saved` moves on without another
   * read.
   */
  set: Load<JourneySettings | null>['set']
  extras: Extras
  onBack: () => void
}

function Journey({ admin, session, practiceName, onNavigate, saved, set, extras, onBack }: JourneyProps) {
  // `bookingPages` is null when the read failed, and `team` is empty then. Everything below has to
  // work with both.
  const { bookingPages, team } = extras
  const inquiryForms = useInquiryForms()
  const look = usePracticeLook()
  // Kept here rather than in `SendTest`, because an edit to any field must be able to clear it.
  const [tested, setTested] = useState<JourneyTested | null>(null)
  // With null instead of ids, the check for a booking page that is gone is skipped. An empty list
  // would report every chosen page as gone after a mere failed read.
  const journey = useJourney(saved, set, bookingPages?.map(({ id }) => id) ?? null)
  // Takes the saved record, not the draft: clients get what is saved, so unsaved edits mustn't
  // change the word or the warning.
  const sending = useJourneySending(saved, bookingPages)
  const { draft, isDirty, busy } = journey
  // Uses `||`, so an empty name also falls through to the next source.
  const practice = practiceName || session.practice_name || look.name
  // Undefined when no page is picked, the pages are unknown or the page is gone. The preview then
  // leaves out the sentence about where the button leads.
  const bookingName = bookingPages?.find(({ id }) => id === draft.booking_form_id)?.name
  const assignee = assigneeChoices(draft.assignee_sub, team)
  // The member who would get the inquiries under the draft. The choice for the owner has an empty
  // value, so it is looked up by role, any other by id. Undefined when the team couldn't load or
  // the chosen person has left, and then no warning about closed forms is made.
  const taker = team.find(({ user_id, role }) => (assignee.value ? user_id === assignee.value : role === 'owner'))
  // The id is part of the key, so choosing another person reads the forms closed to that person
  // instead of keeping the former answer. It follows the draft, which lets the warning show before
  // the choice is saved.
  const closedForms = useLoad({
    key: ['automations', 'closedForms', taker?.user_id],
    load: async () => (taker ? readFormsClosedTo(taker) : []),
    live: { pollMs: false },
  }).data
  const hours = saved.waiting_after_business_hours

  // An answer to a test belongs to the text that was sent. Without the reset, "Sent" would stand
  // beside words that were never tested. All fields below call this one and not `journey.change`.
  function change(fields: Parameters<typeof journey.change>[0]) {
    journey.change(fields)
    setTested(null)
  }

  // Discard and Save show while there are edits, and "Saved" takes their place once the record has
  // an `updated_at`. The switch shows its own progress when nothing is edited; with edits the Save
  // button does, so one request doesn't spin in two places. The switch is still disabled during
  // both. Its position comes from `saved.enabled`, so it moves when the record does and not at the
  // click.
  return (
    <CrumbPage
      crumb="Automations"
      title="New client journey"
      subtitle={JOURNEY_PROMISE}
      onBack={onBack}
      actions={
        <>
          {admin && isDirty && (
            <>
              <LinkButton disabled={busy} onClick={journey.discard}>
                Discard
              </LinkButton>
              <ActionButton look="filled" busy={busy} onClick={journey.save}>
                {busy ? 'Saving…' : 'Save'}
              </ActionButton>
            </>
          )}
          {admin && !isDirty && saved.updated_at && (
            <span className="kivo-text-quiet kivo-journey-page__line" role="status">
              <CheckIcon size={16} />
              Saved
            </span>
          )}
          <span>{sending.word}</span>
          {admin && (
            <BusySwitch
              checked={saved.enabled}
              loading={busy && !isDirty}
              disabled={busy}
              aria-label={`New client journey is ${saved.enabled ? 'on' : 'off'}`}
              onChange={journey.setEnabled}
            />
          )}
        </>
      }
    >
      <NotWorking sending={sending} />
      <ErrorLine>{journey.error}</ErrorLine>
      {!admin && (
        <p className="kivo-text-quiet kivo-journey-page__line">
          <ShieldIcon size={16} />
          Only Owners and Admins can change the journey.
        </p>
      )}
      <div className="kivo-journey-page">
        <div className="kivo-journey-page__steps">
          <Step icon={PersonPlusIcon} title="Starts when a new client reaches out">
            <p>
              {triggerText(inquiryForms)}{' '}
              <LinkButton onClick={() => onNavigate('/forms/my-forms')}>My forms</LinkButton>
            </p>
          </Step>
          <Step icon={MailCheckIcon} title="First reply, within a minute" tag="Any time of day">
            <Fields>
              <BookingField
                pages={bookingPages}
                chosen={draft.booking_form_id}
                disabled={!admin}
                error={journey.problemOf('booking_form_id')}
                onChange={(booking_form_id) => change({ booking_form_id })}
              />
              <Field
                label="Subject"
                hint={`{practice} becomes ${practice}. Names stay out of the subject.`}
                error={journey.problemOf('reply_subject')}
              >
                {(control) => (
                  <Input
                    {...control}
                    disabled={!admin}
                    maxLength={MAX_REPLY_SUBJECT}
                    value={draft.reply_subject}
                    onChange={({ target }) => change({ reply_subject: target.value })}
                  />
                )}
              </Field>
              <Field
                label="Message"
                hint={`{first_name} becomes their first name and {practice} becomes ${practice}. The Book a time button goes under your message.`}
                error={journey.problemOf('reply_body')}
              >
                {(control) => (
                  <Input.TextArea
                    {...control}
                    disabled={!admin}
                    maxLength={MAX_REPLY_BODY}
                    autoSize={{ minRows: 4, maxRows: 10 }}
                    value={draft.reply_body}
                    onChange={({ target }) => change({ reply_body: target.value })}
                  />
                )}
              </Field>
            </Fields>
            <p className="kivo-text-quiet kivo-journey-page__line">
              <MessageIcon size={16} />
              Replies go by email. Kivo can’t answer inquiries by text yet. What clients write back doesn’t show in
              Kivo.
            </p>
          </Step>
          <Step icon={TeamIcon} title="When a person is needed">
            <Field
              label="Who gets it"
              error={
                assignee.hasLeft
                  ? 'They left your practice, so these inquiries reach nobody. Choose someone else.'
                  : !!taker && !!closedForms?.length && closedWords(taker, closedForms)
              }
              hint={`It shows on their Today page: an inquiry with no email to reply to, a reply that couldn’t be sent, or someone who hasn’t booked after ${hours} business ${hours === 1 ? 'hour' : 'hours'}.`}
            >
              {(control) => (
                <Select
                  {...control}
                  disabled={!admin}
                  value={assignee.value}
                  options={assignee.options}
                  onChange={(choice) => change({ assignee_sub: assigneeOf(choice) })}
                />
              )}
            </Field>
          </Step>
          <section className="kivo-card kivo-journey-page__card" aria-label="Coming next">
            <h2 className="kivo-text-heading">Coming next</h2>
            {LATER_STAGES.map(({ icon: Icon, title, text }) => (
              <div key={title} className="kivo-journey-page__stage">
                <Icon size={16} />
                <span>
                  {title}
                  <small>{text}</small>
                </span>
                <StatusTag tone="muted">Coming soon</StatusTag>
              </div>
            ))}
          </section>
        </div>
        <aside>
          <section className="kivo-journey-page__card" aria-label="Preview">
            <h2 className="kivo-text-heading">Preview</h2>
            <EmailCard
              from={look.name}
              subject={previewSubject(draft.reply_subject, practice) || 'No subject'}
              text={previewText(draft.reply_body, practice)}
              button="Book a time"
            />
            <p className="kivo-text-quiet">
              Shown with a sample name, {SAMPLE_CLIENT.firstName}.{bookingName && ` The button opens ${bookingName}.`}
            </p>
          </section>
          {admin && <SendTest journey={journey} userEmail={session.user_email} answer={tested} onAnswer={setTested} />}
        </aside>
      </div>
    </CrumbPage>
  )
}

/**
 * Names both possible causes because `readFormsClosedTo` returns just form names: a form that goes
 * to selected others and a person without an inbox key look the same by then.
 */
const closedWords = ({ name }: TeamMember, forms: readonly string[]) =>
  `${name || 'This person'} can’t open what comes in with ${andList(forms.map((form) => `“${form}”`))}: it doesn’t go to them, or they haven’t set up Kivo yet. Change who it goes to in Form settings, or choose someone else.`

/**
 * Null and empty mean different things. Null is "nobody can tell", so the text states the rule in
 * general; an empty list is known to be empty, so it says what to turn on.
 */
function triggerText(inquiryForms: readonly string[] | null): string {
  if (!inquiryForms) return 'When a form marked New client inquiry comes in.'
  return inquiryForms.length > 0
    ? `When one of these forms comes in: ${inquiryForms.join(', ')}.`
    : 'No published form is marked New client inquiry yet. Open a form and turn it on in Form settings › Automations.'
}

/**
 * A message without `{first_name}` gets a greeting with the sample name in front. "Thanks for
 * writing." is shown below a "Hi" line, while "Hello {first_name}, thanks." already has its name
 * and gets nothing added.
 */
function previewText(message: string, practice: string): string {
  const greeting = message.includes('{first_name}') ? '' : `Hi ${SAMPLE_CLIENT.firstName},\n\n`
  return greeting + previewMessage(message, practice)
}

interface StepProps {
  icon: KivoIcon
  title: string
  tag?: string
  children: ReactNode
}

/**
 * The title is both the heading and the section's spoken name, so it should differ from step to
 * step.
 */
const Step = ({ icon: Icon, title, tag, children }: StepProps) => (
  <section className="kivo-card kivo-journey-page__card" aria-label={title}>
    <header className="kivo-text-quiet kivo-journey-page__line">
      <Icon size={18} />
      <h2 className="kivo-text-heading">{title}</h2>
      {tag && <StatusTag tone="muted">{tag}</StatusTag>}
    </header>
    {children}
  </section>
)

interface BookingFieldProps {
  /** Null when they couldn't be read. */
  pages: readonly BookingPage[] | null
  /**
   * Null while none is picked. It may also be the id of a page that is no longer in `pages`.
   */
  chosen: string | null
  disabled: boolean
  error: string | undefined
  onChange: (formId: string) => void
}

/**
 * Handles three states of `pages`: null when the read failed, empty when nothing is published, or
 * a list to choose from. Hint, placeholder and empty text each tell them apart. A stored choice
 * missing from the options is called gone if the pages are known, and plainly "Your booking page"
 * if they aren't, since a failed read proves nothing.
 */
function BookingField({ pages, chosen, disabled, error, onChange }: BookingFieldProps) {
  const options = (pages ?? []).map(({ id, name }) => ({ value: id, label: name }))
  return (
    <Field
      label="Booking page to send"
      error={error}
      hint={
        !pages
          ? 'Your booking pages couldn’t load. Open this page again to pick one.'
          : pages.length > 0
            ? 'The email ends with a Book a time button that opens it.'
            : 'Publish a form with a booking step in My forms, and it shows here.'
      }
    >
      {(control) => (
        <Select
          {...control}
          disabled={disabled}
          value={chosen}
          options={withStored(options, chosen, pages ? 'A page that is gone' : 'Your booking page')}
          placeholder={pages?.length === 0 ? 'No booking page yet' : 'Pick a booking page'}
          notFoundContent={pages ? 'No booking page yet.' : 'Your booking pages couldn’t load.'}
          onChange={onChange}
        />
      )}
    </Field>
  )
}

interface SendTestProps {
  journey: ReturnType<typeof useJourney>
  userEmail: string
  answer: JourneyTested | null
  onAnswer: (answer: JourneyTested | null) => void
}

/**
 * Sends the draft as it stands and hands the answer up to the editor. The button waits for a
 * booking page and for a subject and message without problems. It reads `problems` directly, so it
 * is disabled even while `problemOf` still holds back the words at the field; the line below the
 * button gives the reason.
 */
function SendTest({ journey: { draft, problems }, userEmail, answer, onAnswer }: SendTestProps) {
  const test = useAction(async () => {
    // Clears the former answer first, so an old "Sent" or error doesn't stand there while the new
    // test is under way.
    onAnswer(null)
    const { reply_subject, reply_body, booking_form_id } = draft
    // Without a booking page the spread adds nothing, so the key is left out rather than sent as
    // null.
    const reply = { reply_subject, reply_body, ...(booking_form_id && { booking_form_id }) }
    // A rejected call is turned into the same shape as a refusal, `ok: false` with a text. Both
    // then reach the one error line below, and `useAction` sees no failure of its own to report.
    onAnswer(
      await window.kivo.clientJourney
        .sendTest(reply)
        .catch(() => ({ ok: false as const, error: 'The test didn’t send. Try again.' })),
    )
  })
  const isUnsound = !!problems.reply_subject || !!problems.reply_body
  return (
    <section className="kivo-card kivo-journey-page__card" aria-label="Send me a test">
      <h2 className="kivo-text-heading">Send me a test</h2>
      <p className="kivo-text-quiet">Sends this reply as it is now, saved or not, to {userEmail || 'your email'}.</p>
      <ActionButton disabled={test.busy || !draft.booking_form_id || isUnsound} onClick={test.run}>
        <SendIcon size={16} animated={test.busy} />
        {test.busy ? 'Sending…' : 'Send me a test'}
      </ActionButton>
      {!draft.booking_form_id ? (
        <p className="kivo-text-quiet">Pick a booking page first.</p>
      ) : (
        isUnsound && <p className="kivo-text-quiet">Fix the subject or message first.</p>
      )}
      {answer?.ok && (
        <p className="kivo-text-quiet kivo-journey-page__line" role="status">
          <CheckIcon size={16} />
          {answer.to ? `Sent to ${answer.to}.` : 'Sent.'} Check your inbox in a minute.
        </p>
      )}
      {answer?.ok === false && <ErrorLine>{answer.error}</ErrorLine>}
    </section>
  )
}

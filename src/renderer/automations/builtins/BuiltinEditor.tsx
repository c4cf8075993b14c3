/*
 * Shows one built-in message with its timing, channels, stop conditions, a test and its recent
 * sends. `BuiltinEditor` looks it up in the shared answer and hands it to `LoadedBuiltin`, or
 * explains through `Without` why there is none. Each part reports a change to a single `save`,
 * which passes it on together with the message it was based on. A copy read offline goes through
 * the same layout with its controls disabled or left out.
 */
import { useState, type ReactNode } from 'react'

import './builtinEditor.css'
import { useBuiltinSending } from '#renderer/automations/useBuiltinSending.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { AUTOMATIONS_PATH, EMAIL_SETTINGS_PATH } from '#renderer/frame/shell/navigation.ts'
import {
  BUILTIN_NAMES,
  builtinLine,
  recentWords,
  sendTimeWords,
  stopsWords,
  whenWords,
  type EditorKey,
} from '#renderer/practice/reminders/builtinWords.ts'
import { NotWorking } from '#renderer/practice/reminders/NotWorking.tsx'
import { SAMPLE_CLIENT } from '#shared/email/email.ts'
import type { BuiltinAutomation, BuiltinChange, BuiltinsAnswer } from '#shared/email/emailAutomations.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { CheckIcon, MailIcon, MessageIcon, PersonShieldIcon, SendIcon, WifiOffIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { AppointmentTimes } from './AppointmentTimes.tsx'
import { builtinIcon } from './builtinIcon.ts'
import { Channels } from './Channels.tsx'
import { PacketPicker } from './PacketPicker.tsx'
import { ReminderWordingCard } from './ReminderWordingCard.tsx'
import { useBuiltins, useChangeBuiltin } from './useBuiltins.ts'

interface BuiltinEditorProps extends Pick<ShellProps, 'session' | 'onNavigate'> {
  /**
   * Picks the message out of the answer and gives the page its name, even before anything has
   * loaded.
   */
  builtinKey: EditorKey
}

export function BuiltinEditor({ builtinKey, session, onNavigate }: BuiltinEditorProps) {
  const builtins = useBuiltins()
  const { data: answer } = builtins
  const name = BUILTIN_NAMES[builtinKey]
  // Falsy while loading, when the answer carries no list, and when the list lacks this key.
  const builtin = answer && 'builtins' in answer && answer.builtins?.find(({ key }) => key === builtinKey)
  // Comes before any look at the state, so an offline answer that still has the message shows it
  // read-only instead of the offline notice.
  if (builtin)
    return (
      <LoadedBuiltin
        builtin={builtin}
        readOnly={answer.state === 'offline'}
        userEmail={session.user_email}
        onNavigate={onNavigate}
      />
    )
  const openSetup = () => onNavigate(EMAIL_SETTINGS_PATH)
  return (
    <CrumbPage crumb="Automations" title={name} onBack={() => onNavigate(AUTOMATIONS_PATH)}>
      {builtins.loading ? (
        <div className="kivo-card">
          <SkeletonList rows={4} label={`Loading ${name}`} />
        </div>
      ) : (
        <Without state={answer?.state} name={name} onRetry={builtins.reload} onSetUp={openSetup} />
      )}
    </CrumbPage>
  )
}

interface WithoutProps {
  /**
   * Undefined when no answer arrived at all.
   */
  state: BuiltinsAnswer['state'] | undefined
  name: string
  onRetry: () => unknown
  onSetUp: () => void
}

/**
 * The states that a retry can’t help get their own explanation, and the offer to set up email goes
 * only with the state that needs it.
 */
function Without({ state, name, onRetry, onSetUp }: WithoutProps) {
  if (state === 'forbidden')
    return (
      <EmptyState
        icon={<PersonShieldIcon size={22} />}
        title="Owners and admins only"
        text="Only owners and admins can see and change the emails Kivo sends on its own."
      />
    )
  if (state === 'not_set_up')
    return (
      <EmptyState
        icon={<MailIcon size={22} />}
        title="Set up email first"
        text="Automatic emails show here once email is set up for your practice."
        action={<ActionButton onClick={onSetUp}>Set up email</ActionButton>}
      />
    )
  if (state === 'offline')
    return (
      <EmptyState
        icon={<WifiOffIcon size={22} />}
        title="You’re offline"
        text="Open this again when you’re back online."
      />
    )
  // Reached without an answer, and also when an answer came in another state but lacked this
  // message, so a retry is offered for both.
  return <LoadError what={name.toLowerCase()} onRetry={onRetry} />
}

interface LoadedBuiltinProps {
  builtin: BuiltinAutomation
  /** The copy that is kept for offline use. */
  readOnly: boolean
  /**
   * May be empty, in which case the test card uses general words for it.
   */
  userEmail: string
  onNavigate: (path: string) => void
}

function LoadedBuiltin({ builtin, readOnly, userEmail, onNavigate }: LoadedBuiltinProps) {
  const { key, on, template } = builtin
  // Settings and the on/off switch share one `busy` and one `error`, so either kind of change
  // locks the controls and reports in the same place.
  const { change, switchTo, busy, error, savedOnce } = useChangeBuiltin()
  const name = BUILTIN_NAMES[key]
  const Icon = builtinIcon[key]
  // The hook is called first and gives back a function, which then judges this message. Its result
  // feeds both the short word beside the switch and the notice below.
  const sending = useBuiltinSending()(builtin)
  // Kept here and not in the test card, because a change made elsewhere on the page has to clear
  // it.
  const [tested, setTested] = useState<TestAnswer | null>(null)

  // Drops the last test result first, since it was about the message before this change. The
  // promise is returned so that a part can wait for the save.
  function save(input: BuiltinChange) {
    setTested(null)
    return change(input, builtin)
  }
  // Every part gets the same three props. Disabling them all during a save matters because some
  // build their change from the current values: `Channels` sends both channels along, and a second
  // click on old values would undo the first.
  const parts = { builtin, disabled: readOnly || busy, onChange: save }

  return (
    <CrumbPage
      crumb="Automations"
      onBack={() => onNavigate(AUTOMATIONS_PATH)}
      title={
        <span className="kivo-builtin-editor__name">
          <Icon size={22} />
          {name}
        </span>
      }
      subtitle={builtinLine(builtin)}
      actions={
        <>
          {savedOnce && !busy && (
            <span className="kivo-text-quiet kivo-builtin-editor__saved" role="status">
              <CheckIcon size={16} />
              Saved
            </span>
          )}
          <span>{sending.word}</span>
          {!readOnly && (
            <BusySwitch
              checked={on}
              loading={busy}
              aria-label={`${name} is ${on ? 'on' : 'off'}`}
              onChange={(next) => {
                // The switch doesn’t go through `save`, so it has to clear the test result itself.
                setTested(null)
                switchTo(builtin, next)
              }}
            />
          )}
        </>
      }
    >
      {readOnly && (
        <Banner tone="neutral">
          You’re offline. This is how it looked when you were last online. Changes wait until you’re back online.
        </Banner>
      )}
      <NotWorking sending={sending} />
      <ErrorLine>{error}</ErrorLine>
      {/* Offline there may be nothing else here to focus, and the keyboard couldn't scroll the page. */}
      <div className="kivo-builtin-editor" role="group" aria-label={name} tabIndex={readOnly ? 0 : undefined}>
        <div className="kivo-builtin-editor__steps">
          <Step title="When">
            {whenWords(builtin).map((sentence) => (
              <p key={sentence}>{sentence}</p>
            ))}
            {key === 'appointment_emails' && <AppointmentTimes {...parts} />}
          </Step>
          <Step title="Send">
            {key === 'welcome_packet' && <PacketPicker {...parts} />}
            {key === 'forms_reminder' ? (
              <p>By email, to the address the packet was sent to.</p>
            ) : (
              <Channels {...parts} />
            )}
            {template && (
              <p>
                Email template: {template.name}{' '}
                <LinkButton onClick={() => onNavigate('/settings?tab=email-templates')}>Edit template</LinkButton>
              </p>
            )}
            {key === 'appointment_emails' && <ReminderWordingCard {...parts} />}
          </Step>
          <Step title="Stops when">
            <ul>
              {stopsWords(builtin.stops_when).map((words) => (
                <li key={words}>{words}</li>
              ))}
            </ul>
          </Step>
        </div>
        <aside>
          {!readOnly && <SendTest builtin={builtin} userEmail={userEmail} answer={tested} onAnswer={setTested} />}
          <RecentSends builtin={builtin} />
        </aside>
      </div>
    </CrumbPage>
  )
}

/**
 * The title is also the label of the section, which makes each card a named region for screen
 * readers.
 */
const Step = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="kivo-card kivo-builtin-editor__card" aria-label={title}>
    <h2 className="kivo-text-heading">{title}</h2>
    {children}
  </section>
)

/**
 * `ok` decides the tone as well as the role: a success is announced politely as a status, a
 * failure at once as an alert.
 */
interface TestAnswer {
  ok: boolean
  text: string
}

interface SendTestProps {
  builtin: BuiltinAutomation
  userEmail: string
  /**
   * Null before the first test, while one is running, and after a change to the message.
   */
  answer: TestAnswer | null
  onAnswer: (answer: TestAnswer | null) => void
}

/**
 * Without an email template the button stays disabled and the text says why, so a test can’t start
 * with nothing to send.
 */
function SendTest({ builtin: { key, template }, userEmail, answer, onAnswer }: SendTestProps) {
  // Used only in the wording. The call below passes just the key of the message, so changing this
  // doesn’t change where the test goes.
  const address = userEmail || 'your email'
  const test = useAction(async () => {
    // Takes the old result off the page before the new one is known, so a repeated test doesn’t
    // look finished while it is still sending.
    onAnswer(null)
    // A call that throws is turned into the same shape as a refusal, so the code below has one
    // failure to handle and there is always a message to show.
    const result = await window.kivo.emailAutomations
      .test(key)
      .catch(() => ({ ok: false as const, message: 'The test didn’t send. Try again in a minute.' }))
    onAnswer(
      result.ok
        ? { ok: true, text: `Sent to ${address}. Check your inbox in a minute.` }
        : { ok: false, text: result.message },
    )
  })
  return (
    <Step title="Send me a test">
      <p className="kivo-text-quiet">
        {template
          ? `Sends “${template.name}” to ${address}, filled in for a sample client, ${SAMPLE_CLIENT.firstName}.`
          : 'This one has no email template to test yet.'}
      </p>
      <ActionButton disabled={!template || test.busy} onClick={test.run}>
        <SendIcon size={16} animated={test.busy} />
        {test.busy ? 'Sending…' : 'Send me a test'}
      </ActionButton>
      {answer && (
        <p className={answer.ok ? undefined : 'kivo-text-urgent'} role={answer.ok ? 'status' : 'alert'}>
          {answer.text}
        </p>
      )}
    </Step>
  )
}

/**
 * Lists the sends in the order they arrive in, without sorting or cutting them, and says so in
 * words when there are none.
 */
function RecentSends({ builtin: { recent_sends: sends } }: { builtin: BuiltinAutomation }) {
  return (
    <Step title="Recent sends">
      {sends.length === 0 && <p className="kivo-text-quiet">Nothing sent yet.</p>}
      <ul className="kivo-builtin-editor__sends">
        {sends.map((send) => {
          const { what, status, tone } = recentWords(send)
          // Anything that isn’t a text gets the mail icon.
          const Icon = send.channel === 'sms' ? MessageIcon : MailIcon
          return (
            <li key={send.message_id} data-tone={tone}>
              <Icon size={16} />
              <span>
                {what}
                <small>{status}</small>
              </span>
              <time>{sendTimeWords(send.at)}</time>
            </li>
          )
        })}
      </ul>
    </Step>
  )
}

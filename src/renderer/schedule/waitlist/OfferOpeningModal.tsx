/*
 * Draws the dialog that offers open time to a waitlist, in two stages. First comes the form:
 * audience, time, channels and a preview of the messages and the people reached. Once there is a
 * result, a second dialog takes its place and shows how each person stands. The state and the
 * sending live in useOfferOpening, whose return value is handed to the parts as form; they change
 * it through choose.
 */
import '#renderer/schedule/schedule.css'
import './offerOpening.css'
import { Checkbox, Input, Radio, Select } from 'antd'
import { useId, type ReactNode } from 'react'

import { EmailPaused } from '#renderer/practice/reminders/NotWorking.tsx'
import type { OfferOpeningResult } from '#shared/schedule/schedule.ts'
import { apptInZone } from '#shared/time/day.ts'
import { labelInZone } from '#shared/time/wallClock.ts'
import { andList, dots, peopleCount } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { OfferPeople } from './OfferPeople.tsx'
import { isUntold, personName, resultSummary, sendTime } from './offerWords.ts'
import { useOfferOpening, type OfferOpeningProps } from './useOfferOpening.ts'

/**
 * Shared by both dialogs, so the width doesn't jump when the results replace the form.
 */
const WIDTH = 560
const WHO = [
  { value: 'first', label: 'The first person' },
  { value: 'first_3', label: 'The first three' },
  { value: 'everyone', label: 'Everyone waiting' },
] as const

/**
 * Typed from the hook's return value, so the parts follow any change to the hook without a second
 * list of fields.
 */
interface FormProps {
  form: ReturnType<typeof useOfferOpening>
}

/** Offers a time that opened up, or the week's open times, to people on one calendar's waitlist. */
export function OfferOpeningModal(props: OfferOpeningProps) {
  const form = useOfferOpening(props)
  const { entries, onClose } = props
  const { now, preview, result, standing, send } = form
  // Before there is a standing the list is empty, which makes the hook's later steps and the title
  // below work without a null check.
  const untold = standing?.results.filter(({ sms, email }) => isUntold(sms, email)) ?? []
  const confirm = useConfirm()

  // Done and the dialog's own close both come through here, so people who were told nothing aren't
  // left behind by either way out. With nobody untold, the question is skipped and the dialog
  // closes at once.
  async function closeResult() {
    const names = andList(untold.map(({ id }) => personName(entries.find((entry) => entry.id === id))))
    const isSure =
      untold.length === 0 ||
      (await confirm({
        title: `Close without telling ${names}?`,
        text: 'They stand as offered on the waitlist, but nothing went out to them. Text or call them first.',
        confirmLabel: 'Close',
        cancelLabel: 'Keep open',
      }))
    if (isSure) onClose()
  }

  // Needs both: result carries the offer as it was sent, and standing the state per person that
  // the title and summary are drawn from.
  if (result && standing) {
    return (
      <Dialog
        title={untold.length > 0 ? `${peopleCount(untold.length)} still to be told` : 'Time offered'}
        width={WIDTH}
        cancelLabel={null}
        action={{ label: 'Done', onClick: () => void closeResult() }}
        onClose={() => void closeResult()}
      >
        <div className="kivo-schedule__stack">
          <p role="status">{resultSummary(standing)}</p>
          {form.sms && <QuietHours offer={result} now={now} zone={form.zone} />}
          <OfferPeople title="Results" offer={result} entries={entries} now={now} onTexted={form.markTexted} />
          <p className="kivo-schedule__hint">Whoever books first gets the time. The others stay on the waitlist.</p>
        </div>
      </Dialog>
    )
  }
  // send is absent while the form can't be sent, which also disables the button. The count in its
  // label is form.reach, so it changes with the audience. The Check link appears beside an error
  // only when the form is unsure of the outcome.
  return (
    <Dialog
      title="Offer this time"
      width={WIDTH}
      action={{ label: `Offer to ${peopleCount(form.reach)}`, disabled: !send, onClick: () => send?.() }}
      busy={form.busy}
      error={
        form.error && (
          <>
            {form.error} {form.unsure && <LinkButton onClick={form.check}>Check</LinkButton>}
          </>
        )
      }
      onClose={onClose}
    >
      <div className="kivo-schedule__stack kivo-offer-opening">
        <Audience {...props} form={form} />
        <Choices form={form} />
        <EmailPaused onLeave={onClose} />
        {preview && <Messages form={form} words={preview.preview} />}
        {preview && form.sms && <QuietHours offer={preview} now={now} zone={form.zone} />}
        {form.previewError && (
          <ErrorLine>
            {form.previewError} <LinkButton onClick={form.retryPreview}>Check again</LinkButton>
          </ErrorLine>
        )}
        {form.movedOn.length > 0 && (
          <ErrorLine>
            The text to {andList(form.movedOn.map(personName))} would go to a number that isn’t theirs any more. Use
            “Offer a time” beside their name on the waitlist first{form.emailPaused ? '' : ', or switch off “Text”'}.
          </ErrorLine>
        )}
        {preview?.offered === 0 && <p className="kivo-schedule__hint">Nobody here is still waiting for an offer.</p>}
        {preview && <OfferPeople title="Who this reaches" offer={preview} entries={entries} now={now} />}
      </div>
    </Dialog>
  )
}

/**
 * The aria-label repeats the visible label because the paragraph isn't tied to the controls. With
 * the group role, a screen reader can announce the name along with them.
 */
function Group({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="kivo-schedule__field" role="group" aria-label={label}>
      <p className="kivo-schedule__label">{label}</p>
      {children}
    </div>
  )
}

function Audience({ form, calendarChoices, calendarName }: FormProps & OfferOpeningProps) {
  const { calendarId, targets, count, choose } = form
  // The current calendar may not be among the choices. Its name then comes from the props.
  const name = calendarChoices.find(({ id }) => id === calendarId)?.name ?? calendarName
  // Each picker appears only when there is more than one thing to pick. A booking page is chosen
  // by its index in targets, so changing the calendar also sets the target back to 0: index 2 of
  // one calendar may not exist on the next.
  return (
    <>
      {calendarChoices.length > 1 ? (
        <Group label="Calendar">
          <Select
            aria-label="Calendar"
            value={calendarId}
            options={calendarChoices.map((choice) => ({ value: choice.id, label: choice.name }))}
            onChange={(id) => choose({ calendarId: id, target: 0 })}
          />
          <p className="kivo-schedule__hint">
            {count > 0 ? `${count} on the waitlist` : 'Nobody is waiting on this calendar.'}
          </p>
        </Group>
      ) : (
        <p>{count > 0 ? dots(name, `${count} on the waitlist`) : `${name}: nobody is waiting.`}</p>
      )}
      {targets.length > 1 && (
        <Group label="Booking page">
          <Select
            aria-label="Booking page"
            value={form.target}
            options={targets.map(({ label }, value) => ({ value, label }))}
            onChange={(target) => choose({ target })}
          />
        </Group>
      )}
    </>
  )
}

/**
 * Draws the time, audience and channel choices, and puts each problem beside the control it
 * belongs to. The time input exists only in slot mode. Paused email disables its checkbox but
 * leaves its tick as the form has it.
 */
function Choices({
  form: { mode, time, zone, opening, timeProblem, weekProblem, who, sms, email, emailPaused, choose },
}: FormProps) {
  // Radios with the same name form one group in the browser. The id keeps mode and who apart from
  // each other and from radios elsewhere on the page.
  const id = useId()
  return (
    <>
      <Group label="Time">
        <Radio name={`${id}mode`} checked={mode === 'slot'} onChange={() => choose({ mode: 'slot' })}>
          {opening ? `This time: ${apptInZone(opening, zone)}` : labelInZone('A time', zone)}
        </Radio>
        {mode === 'slot' && (
          <div className="kivo-offer-opening__time">
            <Input
              type="datetime-local"
              aria-label={labelInZone('Time that opened up', zone, opening)}
              value={time}
              onChange={({ target }) => choose({ time: target.value })}
            />
            <ErrorLine>{timeProblem}</ErrorLine>
          </div>
        )}
        <Radio name={`${id}mode`} checked={mode === 'week'} onChange={() => choose({ mode: 'week' })}>
          Any open times this week
        </Radio>
        <ErrorLine>{weekProblem}</ErrorLine>
      </Group>
      <Group label="Who">
        <div className="kivo-schedule__row">
          {WHO.map(({ value, label }) => (
            <Radio key={value} name={`${id}who`} checked={who === value} onChange={() => choose({ who: value })}>
              {label}
            </Radio>
          ))}
        </div>
      </Group>
      <Group label="Send by">
        <div className="kivo-schedule__row">
          <Checkbox checked={sms} onChange={({ target }) => choose({ sms: target.checked })}>
            Text
          </Checkbox>
          <Checkbox checked={email} disabled={emailPaused} onChange={({ target }) => choose({ email: target.checked })}>
            Email
          </Checkbox>
        </div>
        {!sms && !email && <ErrorLine>Choose text, email or both.</ErrorLine>}
      </Group>
    </>
  )
}

/**
 * Shows the words as the preview returned them, for the ticked channels only. With neither ticked,
 * just the hint remains.
 */
function Messages({ form: { sms, email }, words }: FormProps & { words: OfferOpeningResult['preview'] }) {
  return (
    <div className="kivo-offer-opening__messages">
      {sms && (
        <p className="kivo-schedule__lines">
          <small>Text</small>
          {words.sms_text}
        </p>
      )}
      {email && (
        <p className="kivo-schedule__lines">
          <small>Email · {words.email_subject}</small>
          {words.email_text}
        </p>
      )}
      <p className="kivo-schedule__hint">
        No names or visit details. Whoever books first gets the time; the others stay on the waitlist.
      </p>
    </div>
  )
}

function QuietHours({ offer, now, zone }: { offer: OfferOpeningResult; now: number; zone: string | null }) {
  if (!offer.quiet_hours) return null
  // A missing or unreadable time parses to NaN, which is falsy, so the sentence then ends "until
  // they end" instead of showing an invalid date.
  const until = Date.parse(offer.texts_wait_until ?? '')
  return (
    <p className="kivo-offer-opening__quiet">
      It’s quiet hours, so texts wait until {until ? sendTime(until, now, zone) : 'they end'}.
    </p>
  )
}

/*
 * Composes the text itself: the line it comes from, what happens to the appointments, the body,
 * and the notes and warnings about it. The draft lives in the composer, so edits leave through
 * editBody, change and setLineId and return as props. CancelOption shows up when offersCancel is
 * set, and adds UnreadMeanwhile when a closing names calendars and its days count as time off.
 * Typing and the placeholder buttons both write the whole body through editBody.
 */
import './groupComposer.css'
import { Checkbox, Select } from 'antd'
import { useId, useRef } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { Bookable } from '#renderer/lines/hours/bookingForms.ts'
import { isAwayForDays, readOnlyReader } from '#renderer/lines/hours/unreadDuringTimeOff.ts'
import { usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { GroupAlert, GroupHint, GroupMessage, GroupSection } from '#renderer/messages/group/GroupPane.tsx'
import { ScheduledTexts } from '#renderer/messages/texting/ScheduledTexts.tsx'
import { segmentText } from '#renderer/messages/texting/segments.ts'
import { CLOSED_ALL_DAY } from '#shared/lines/practiceHours.ts'
import { showsNoPromotionsNote } from '#shared/messages/moments.ts'
import { CANCEL_WHO_COPY } from '#shared/schedule/cancelWhoDraft.ts'
import { dayNames } from '#shared/time/day.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { formatCount } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { ComposerField } from '#ui/chat/ComposerField.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { insertAt } from './groupBody.ts'
import type { GroupComposer } from './useGroupComposer.ts'

function FromLine({ textLines, line, setLineId }: GroupComposer) {
  const options = textLines.map((one) => ({ value: one.id, label: `From ${lineLabel(one)}` }))
  // A single line is shown as plain words once it is chosen. With one option but no chosen line
  // the Select stays, so that it can still be picked.
  if (line && options.length === 1) return <GroupHint>{options[0]?.label}</GroupHint>
  return (
    <Select
      size="small"
      aria-label="From line"
      popupMatchSelectWidth={false}
      options={options}
      placeholder="Choose a line"
      value={line?.id ?? null}
      onChange={setLineId}
    />
  )
}

/** Clients go on writing to the line of a clinician who is away, and perhaps nobody else reads it. */
function UnreadMeanwhile({ on }: { on: readonly Bookable[] }) {
  // flatMap drops the entries without a line_id, because an empty array adds nothing to the
  // result.
  const lineIds = on.flatMap((one) => ('line_id' in one ? one.line_id : []))
  // The ids are in the key so that another set of calendars counts as another load. Until there is
  // data the empty array stands in and nothing is drawn.
  const { data = [] } = useLoad({
    key: ['lines', 'unreadMeanwhile', lineIds],
    load: async () => {
      // An id that the list doesn't contain is passed over. The readers are then asked for in
      // parallel and keep the order of the lines; if one call rejects, the whole load does.
      const lines = (await window.kivo.lines.list()).filter(({ id }) => lineIds.includes(id))
      return Promise.all(lines.map(async (line) => ({ line, words: await readOnlyReader(line.id) })))
    },
  })
  // A line for which readOnlyReader gave no words draws nothing.
  return data.map(({ line, words }) => words && <GroupHint key={line.id}>{`${lineLabel(line)}: ${words}`}</GroupHint>)
}

/**
 * Both cards write draft.visits. The numbers come from lastPreview, so the wording can keep its
 * count while a new one runs.
 */
function CancelOption({ draft, change, count: { lastPreview }, closable, closing, calls }: GroupComposer) {
  const { visits, body } = draft
  // Null means not counted yet and is kept apart from 0. Null reads "these appointments", 1 reads
  // "this appointment" and 3 reads "these 3 appointments".
  const count = lastPreview?.would_cancel ?? null
  const appointments =
    count === 1 ? 'this appointment' : `these ${count === null ? '' : `${formatCount(count)} `}appointments`
  const untexted = lastPreview?.cancel_without_text ?? 0
  const cancels = visits === 'cancel'
  // The same note is a quiet hint until cancelling is chosen and a banner afterwards. JSX needs
  // the capital letter to treat the variable as a component.
  const Untexted = cancels ? Banner : GroupHint
  // Without practice hours, only the calendars close.
  const closesLines = !!usePracticeHours(closing?.on === null).data?.hours
  // The checkbox shows whether closing is set, though it writes closes, so it follows the outcome
  // and not the flag. With closing.on null and practice hours present, the hint ends in
  // CLOSED_ALL_DAY; with named calendars it says "there" and ends in stillOpen, if there is one.
  // Without a closing it says that the times open up again. Appointments without a clientPhone add
  // no number to ScheduledTexts.
  return (
    <div className="kivo-group-composer__cancel">
      <RadioCardGroup
        aria-label="Their appointments"
        value={visits}
        onChange={(chosen) => change({ visits: chosen })}
        options={[
          {
            value: 'cancel',
            label: `Cancel ${appointments}`,
            description: cancels && CANCEL_WHO_COPY.bulk,
            details: cancels && (
              <>
                {closable && (
                  <Checkbox checked={closing !== null} onChange={({ target }) => change({ closes: target.checked })}>
                    Close {closable.what} on {dayNames(closable.days)}
                  </Checkbox>
                )}
                <GroupHint>
                  {closing
                    ? `Nobody can book ${closing.on ? 'there ' : ''}then. ${closing.on === null && closesLines ? CLOSED_ALL_DAY : (closing.stillOpen ?? '')}`
                    : 'Their times open up again, and others can book them.'}
                  {!body.includes('{booking_link}') && ' Add {booking_link} so people can pick a new time.'}
                </GroupHint>
                {closing?.on && isAwayForDays(closing.days) && <UnreadMeanwhile on={closing.on} />}
                <ScheduledTexts phones={calls.texted.flatMap(({ clientPhone }) => clientPhone ?? [])} />
              </>
            ),
          },
          {
            value: 'keep',
            label: `Keep ${appointments}`,
            description: 'They stay booked, and reminders still go out.',
            details: visits === 'keep' && body.includes('{booking_link}') && (
              <GroupHint>The text below asks them to pick a new time. Change it if they should still come.</GroupHint>
            ),
          },
        ]}
      />
      {untexted > 0 && (
        <Untexted>
          {formatCount(untexted)} of these can’t be texted;{' '}
          {untexted === 1 ? 'their appointment' : 'their appointments'} will still be cancelled. Call them to let them
          know.
        </Untexted>
      )}
    </div>
  )
}

export function MessageSection(composer: GroupComposer) {
  const { draft, editBody, placeholders, problems, sample, count, offersCancel } = composer
  const { body, moment } = draft
  const field = useRef<HTMLTextAreaElement>(null)
  // Set on the first focus and not cleared on blur, so the caret's last place still counts after
  // the focus has moved to a placeholder button.
  const wasFocused = useRef(false)
  const noteId = useId()

  // With the body "Hi " and a field that was never focused, the position is body.length, 3, so the
  // placeholder goes to the end. A real caret at 0 is kept, because ?? replaces null and undefined
  // but not 0.
  function insert(placeholder: string) {
    // A field that never had the focus reports its caret at the start.
    const inserted = insertAt(
      body,
      (wasFocused.current ? field.current?.selectionStart : null) ?? body.length,
      placeholder,
    )
    editBody(inserted.body)
    // The field is controlled, so the new body has to be rendered before the caret can go behind
    // the inserted words; in the old, shorter text the position could be cut off. Waiting a frame
    // gives React time for that, and the focus returns from the button to the field.
    requestAnimationFrame(() => {
      field.current?.focus()
      field.current?.setSelectionRange(inserted.cursor, inserted.cursor)
    })
  }

  // The segment words measure the sample, one person's text, and fall back to the raw body with
  // its placeholders when there is no sample. noteId ties the note below to the field for screen
  // readers. The problem texts are used as keys, so they have to differ.
  return (
    <GroupSection label="Message" aside={<FromLine {...composer} />}>
      {offersCancel && <CancelOption {...composer} />}
      <ComposerField
        ref={field}
        outlined
        aria-label="Message"
        aria-describedby={noteId}
        minRows={4}
        maxRows={10}
        value={body}
        onChange={editBody}
        onFocus={() => (wasFocused.current = true)}
      />
      <div className="kivo-text-caption kivo-group-composer__chips" role="group" aria-label="Insert">
        Insert
        {placeholders.map((placeholder) => (
          <button key={placeholder} type="button" onClick={() => insert(placeholder)}>
            {placeholder}
          </button>
        ))}
        <span>{segmentText(sample || body)}</span>
      </div>
      {problems.map((text) => (
        <GroupAlert key={text}>{text}</GroupAlert>
      ))}
      {sample && (
        <>
          <GroupHint>What one person gets</GroupHint>
          <GroupMessage>{sample}</GroupMessage>
        </>
      )}
      <GroupHint id={noteId}>Everyone gets their own text. Don’t include health details.</GroupHint>
      {moment && showsNoPromotionsNote(moment) && (
        <GroupHint>No promotions yet — those need marketing texting set up.</GroupHint>
      )}
      {count.lastPreview?.phi_warning && (
        <Banner title="This may include health details">
          Texts aren’t private. Keep it to things like times, closures and how to reach you.
        </Banner>
      )}
    </GroupSection>
  )
}

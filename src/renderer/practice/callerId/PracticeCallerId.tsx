/*
 * Draws the caller ID card: suggested names and an own one to choose from, and below them a row
 * with the state of the save and the next steps. The state lives in `useCallerIdCard`; the parts
 * here draw its draft and phase and call its functions. After a rename, a notice stands in for the
 * choices until the user acts on it. The name to preview goes to the parent from an effect.
 */
import { Button } from 'antd'

import '#renderer/frame/practice/callerId.css'
import { useEffect, useEffectEvent } from 'react'

import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { CALLER_ID_COPY as COPY, partialFailureText, savedOn } from '#renderer/frame/practice/callerIdCopy.ts'
import { CallerIdField, nextFoldNote } from '#renderer/frame/practice/CallerIdField.tsx'
import { suggestionReason } from '#renderer/frame/practice/callerIdRules.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { InfoIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useNow } from '#ui/useNow.ts'

import { OWN, useCallerIdCard, type CallerIdCard } from './useCallerIdCard.ts'

/** How long carriers may take to show a new name. */
const RECENT_MS = 3 * DAY_MS

export interface PracticeCallerIdProps {
  /**
   * Feeds the initials and the reason beside each suggestion. The brand editor passes the name as
   * it is being typed, so both can change before that name is saved.
   */
  practiceName: string
  /** The name to preview, and whether it is still unsaved. */
  onValue: (name: string | null, dirty: boolean) => void
}

export function PracticeCallerId({ practiceName, onValue }: PracticeCallerIdProps) {
  const card = useCallerIdCard(practiceName)
  const { state, renamed, previewed, dirty } = card
  // Lets the effect call the newest `onValue` without depending on it. The brand editor passes a
  // new function on each render, so as a dependency it would make the effect run again every time.
  const tell = useEffectEvent(onValue)
  // Runs on mount too, so the parent learns the name before anything is edited.
  useEffect(() => tell(previewed, dirty), [previewed, dirty])

  return (
    <SettingsSection title={COPY.label} description={COPY.explain}>
      <div className="kivo-caller-id" aria-busy={!state.loaded}>
        {renamed && state.name ? (
          <RenameNotice card={card} saved={state.name} newName={renamed.to} />
        ) : (
          <Choices card={card} practiceName={practiceName} />
        )}
        {state.loaded && (
          <div className="kivo-caller-id__row">
            <Status card={card} />
          </div>
        )}
        <div>
          <LinkButton icon={<InfoIcon size={14} />} onClick={card.toggleWhy}>
            {COPY.whyLink}
          </LinkButton>
        </div>
        {card.why && (
          <div className="kivo-caller-id__why">
            <strong>{COPY.goodToKnow}</strong>
            <ul>
              {COPY.goodToKnowItems.map((item) => (
                <li key={item}>{item}</li>
              ))}
            </ul>
          </div>
        )}
      </div>
    </SettingsSection>
  )
}

/**
 * Offers the ways on after a rename: take the first suggestion, open the full list or keep the old
 * name. Keeping is more than closing the notice, as it sends the saved name again, quietly so that
 * no "Saved" line follows.
 */
function RenameNotice({ card, saved, newName }: { card: CallerIdCard; saved: string; newName: string }) {
  // Undefined when there are no suggestions. The button is also left out when this is the name in
  // use, as it would change nothing.
  const [first] = card.state.suggestions
  return (
    <>
      <div className="kivo-caller-id__row">
        <strong>{saved}</strong>
        <StatusTag tone="tint">In use</StatusTag>
      </div>
      <p className="kivo-text-quiet kivo-caller-id__line">
        <InfoIcon size={14} />
        Your name changed to {newName}. Caller ID still says {saved}.
      </p>
      <div className="kivo-caller-id__row">
        {first && first !== saved && (
          <Button type="primary" onClick={() => card.save(first)}>
            Use {first}
          </Button>
        )}
        <Button onClick={card.seeAll}>See other suggestions</Button>
        <LinkButton onClick={() => card.save(saved, { quiet: true })}>Keep {saved}</LinkButton>
      </div>
    </>
  )
}

/**
 * Lists the suggestions and, last, the card for an own name. Choosing or typing only edits the
 * draft; nothing is sent before Save.
 */
function Choices({
  card: { state, draft, phase, initials, edit },
  practiceName,
}: {
  card: CallerIdCard
  practiceName: string
}) {
  // A save that succeeds drops the draft, so an edit made while it runs would be lost.
  const disabled = phase.kind === 'saving'
  // False unless the own card is chosen, and then the field opens inside that card. It takes focus
  // only if it has no text, so a stored own name doesn't pull the focus when the page opens.
  const field = draft.choice === OWN && (
    <CallerIdField
      label={COPY.writeOwn}
      text={draft.text}
      foldNote={draft.foldNote}
      initials={initials}
      override={phase.kind === 'forbidden' ? COPY.forbidden : null}
      autoFocus={!draft.text}
      disabled={disabled}
      onText={(text, fold) => edit({ text, foldNote: nextFoldNote(draft.foldNote, fold) })}
    />
  )
  return (
    <RadioCardGroup
      aria-label={COPY.label}
      value={draft.choice}
      onChange={(choice) => edit({ choice })}
      options={[
        ...state.suggestions.map((name) => ({
          value: name,
          label: name,
          meta: suggestionReason(name, practiceName),
          disabled,
        })),
        { value: OWN, label: COPY.writeOwn, details: field, disabled },
      ]}
    />
  )
}

/**
 * Picks what the bottom row shows, and the order of the checks matters. A running or failed save
 * comes first, then unsaved edits, then the result of a save, then the resting line. A failed save
 * leaves the draft unsaved, so checking `dirty` earlier would hide the error and its retry button.
 */
function Status({ card }: { card: CallerIdCard }) {
  const { state, phase, value, nudge, save, cancel } = card
  const now = useNow().getTime()
  // Serves both a save just made and one from the last days. While no date is known, the present
  // moment fills in.
  const savedLine = (
    <StatusTag tone="tint">
      Saved {savedOn(state.updatedAt ?? new Date(now).toISOString())}. Carriers usually show it within 1–3 days.
    </StatusTag>
  )

  if (phase.kind === 'saving')
    return (
      <Button type="primary" loading disabled>
        {COPY.saving}
      </Button>
    )
  // Trying again repeats the name and the quiet flag of the failed save, so an undo that failed is
  // retried as an undo.
  if (phase.kind === 'error') {
    return (
      <>
        <ErrorLine>
          {phase.unsure
            ? MAYBE_SAVED.UNKNOWN
            : `Couldn’t save. Calls still show ${state.name ?? 'the number'}. Check your connection and try again.`}
        </ErrorLine>
        <Button onClick={() => save(phase.tried, { quiet: phase.quiet })}>{COPY.tryAgain}</Button>
        <LinkButton onClick={cancel}>{COPY.cancel}</LinkButton>
      </>
    )
  }
  // With the own card chosen, the field already shows this message in place of its own, so the
  // line here is for a chosen suggestion.
  if (phase.kind === 'forbidden') {
    return (
      <>
        {card.draft.choice !== OWN && <ErrorLine>{COPY.forbidden}</ErrorLine>}
        <Button onClick={cancel}>{COPY.close}</Button>
      </>
    )
  }
  // Drafts that can't be saved end up here too, with Save disabled and Cancel as the way back. The
  // nudge only fills in the field, so the user still has to save it. As an edit resets the phase,
  // this row also replaces a "Saved" line once another name is chosen.
  if (card.dirty) {
    return (
      <>
        <Button type="primary" disabled={!card.canSave} onClick={() => save(value)}>
          {COPY.save}
        </Button>
        {nudge && <Button onClick={() => card.edit({ text: nudge, foldNote: null })}>Use {nudge}</Button>}
        <LinkButton onClick={cancel}>{COPY.cancel}</LinkButton>
        {card.canSave && !nudge && (
          <p className="kivo-text-quiet kivo-caller-id__line">Every line will show {value}.</p>
        )}
      </>
    )
  }
  // The name was saved, but some lines failed to take it. The retry sends `state.name`, because
  // the draft was dropped when the save succeeded.
  if (phase.kind === 'partial') {
    return (
      <>
        <p className="kivo-text-quiet kivo-caller-id__line" data-tone="attention" role="status">
          {partialFailureText(phase.lines)}
        </p>
        <Button onClick={() => save(state.name)}>{COPY.tryAgain}</Button>
      </>
    )
  }
  // `previous` is the choice before the save, or null if the practice followed the suggestions.
  // The undo is quiet, so it doesn't offer to undo itself.
  if (phase.kind === 'saved') {
    return (
      <>
        {savedLine}
        <LinkButton onClick={() => save(phase.previous, { quiet: true })}>{COPY.undo}</LinkButton>
      </>
    )
  }
  // The rename notice above has its own buttons, so the row stays empty.
  if (card.renamed) return null
  // Nobody has chosen a name, so the line says where it comes from, and without a name nothing is
  // drawn.
  if (!state.chosen) return state.name && <StatusTag>Calls show {state.name}, from your practice name.</StatusTag>
  // A missing date parses to NaN, and comparing NaN gives false, so no line shows. A name saved 2
  // days ago still has the line; at exactly 3 days it is gone.
  return now - Date.parse(state.updatedAt ?? '') < RECENT_MS && savedLine
}

/*
 * Gathers the states a user meets when something is missing, has failed or is about to be removed,
 * along with phone fields and brand moments. Most samples are static and take empty handlers.
 * Phones and Danger keep state of their own, and one shared delay stands in for work that takes
 * time.
 */
import { useState } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import { DangerDialog } from '#ui/dialogs/DangerDialog.tsx'
import { BrandMoment } from '#ui/moments/BrandMoment.tsx'
import { MomentState } from '#ui/moments/MomentState.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { NoLineState } from '#ui/states/NoLineState.tsx'
import { OfflineBanner } from '#ui/states/OfflineBanner.tsx'
import { PageEmptyState } from '#ui/states/PageEmptyState.tsx'
import { SearchEmptyState } from '#ui/states/SearchEmptyState.tsx'
import { EMPTY_COPY, type EmptyKind } from '#ui/states/stateCopy.ts'

import { Specimen } from './Specimen.tsx'

/**
 * Object.keys returns plain strings, hence the cast. The list follows EMPTY_COPY, so a kind added
 * there gets its own sample below without a change here.
 */
const KINDS = Object.keys(EMPTY_COPY) as EmptyKind[]
/**
 * Resolves after 1.5 seconds and never rejects. It serves as the retry of LoadError and as the
 * wait before the failure in Danger.
 */
const later = () => new Promise((done) => setTimeout(done, 1500))

function Phones() {
  // The two numbers are stored differently, this one as bare digits after the plus and the other
  // with spaces and a foreign country code, so the field is seen with both. Each has its own state
  // and can be edited alone.
  const [phone, setPhone] = useState('+15552014477')
  const [abroad, setAbroad] = useState('+44 20 7946 0958')
  return (
    <div className="gallery-row">
      <PhoneField aria-label="Phone" value={phone} onChange={setPhone} style={{ width: 200 }} />
      <PhoneField aria-label="Phone abroad" value={abroad} onChange={setAbroad} style={{ width: 200 }} />
    </div>
  )
}

function Danger() {
  // The dialog is mounted only while this is true. Closing it discards whatever it held, so the
  // next opening starts fresh, without the error of the last try.
  const [open, setOpen] = useState(false)
  return (
    <>
      <ActionButton onClick={() => setOpen(true)}>Remove Ana</ActionButton>
      {open && (
        <DangerDialog
          title="Remove Ana Reyes?"
          lede="She loses access at once."
          bullets={['Her devices are signed out.', 'Her calls and texts stay with the practice.']}
          keepLabel="Keep Ana"
          confirmLabel="Remove"
          onClose={() => setOpen(false)}
          run={async () => {
            // The wait keeps the promise pending long enough for the dialog to be seen at work.
            await later()
            // Every confirmation ends here, so run always rejects and the sample shows how a
            // refusal looks. Without the throw it would resolve, and the failure could not be
            // seen.
            throw new Error('The practice needs at least one owner.')
          }}
          onDone={() => setOpen(false)}
        />
      )}
    </>
  )
}

export function StateChapter() {
  // Some samples come in the form that is harder to get right: the search query has a space on
  // both sides. NoLineState appears once for a user who is no admin, with three names to turn to,
  // and once for an admin, with a handler to open the lines instead.
  return (
    <>
      <Specimen name="Phone numbers and a question before something is gone">
        <div className="gallery-stack">
          <Phones />
          <Danger />
        </div>
      </Specimen>
      <Specimen name="Empty pages">
        <div className="gallery-row gallery-top">
          {KINDS.map((kind) => (
            <PageEmptyState key={kind} kind={kind} onAction={() => {}} />
          ))}
        </div>
      </Specimen>
      <Specimen name="Nothing found, nothing loaded, no line, offline">
        <div className="gallery-row gallery-top">
          <SearchEmptyState query=" 555 " onClear={() => {}} />
          <LoadError what="calls" onRetry={later} />
          <NoLineState admin={false} adminNames={['Ana', 'Ben', 'Cleo']} />
          <NoLineState admin onOpenLines={() => {}} />
        </div>
        <OfflineBanner isCutOff />
      </Specimen>
      <Specimen name="Moments">
        <div className="gallery-row">
          <MomentState
            name="forms-inbox-first"
            title="Your first form"
            text="Answers arrive here, sealed for your practice."
            action={{ label: 'Share a form', onClick: () => {} }}
          />
          <BrandMoment name="all-caught-up" />
          <BrandMoment name="line-live" />
          <BrandMoment name="sign-in" />
          <BrandMoment name="unlock-disc" className="kivo-moment--centred" />
        </div>
      </Specimen>
    </>
  )
}

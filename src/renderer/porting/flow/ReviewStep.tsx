/*
 * Sums up the request before it goes out, with a “Change” link on each part that can still be
 * edited. The rows read the saved port and not the forms, so they show what is on record. Each
 * link sends `goTo` with the key of its step, and a banner leads to the step where the request
 * would resume. The caller's children sit between the summary and the note.
 */
import type { ReactNode } from 'react'

import { StillUsed } from '#renderer/data/needs/NeededBy.tsx'
import { carrierLabel, resumeStep } from '#renderer/porting/portStages.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { dots } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { NoteField } from './NoteField.tsx'
import { isFixing, letterDone, stepsOf, type Flow } from './portFlow.ts'
import type { KeepNumberState } from './useKeepNumber.ts'

export function ReviewStep({ keep, children }: { keep: KeepNumberState; children?: ReactNode }) {
  const { flow, send } = keep
  const { port } = flow
  if (!port) return null
  const { details, bill, loa } = port
  const address = details.service_address
  // Stays falsy without an address. Empty parts are dropped before joining, so a missing
  // `extended` leaves no double comma: “1 Main St, Austin, TX 78701”.
  const place = address && [address.street, address.extended, address.city, `${address.state} ${address.postal_code}`]
  // Undefined if the flow's steps don't include the resume step; the banner is then left out. It
  // is also left out when that step is the review itself, which would lead nowhere.
  const unfinished = stepsOf(flow).find(({ key }) => key === resumeStep(port))
  // An empty value reads “Missing”, so callers pass '' for whatever isn't done, like an unsigned
  // letter or a bill that wasn't uploaded.
  const row = (step: Flow['step'], label: string, value: string) => (
    <SettingsRow
      label={label}
      description={value || 'Missing'}
      control={
        <LinkButton label={`Change: ${label}`} onClick={() => send({ type: 'goTo', step })}>
          Change
        </LinkButton>
      }
    />
  )
  return (
    <>
      {!isFixing(flow) && !port.ready_to_submit && unfinished && unfinished.key !== 'review' && (
        <Banner action="Go there" onAction={() => send({ type: 'goTo', step: unfinished.key })}>
          “{unfinished.title}” isn’t finished yet.
        </Banner>
      )}
      <SettingsSection>
        <SettingsRow label="Number" description={dots(formatPhone(port.phone_number), port.display_name)} />
        {row(
          'account',
          'Carrier account',
          dots(carrierLabel(port), details.account_number_last4 && `account ending ${details.account_number_last4}`),
        )}
        {row('address', 'Name and address', dots(details.entity_name, place?.filter(Boolean).join(', ')))}
        {row('loa', 'Letter', letterDone(flow) ? `Signed by ${loa?.typed_name ?? details.auth_person_name}` : '')}
        {row('bill', 'Proof', (bill?.uploaded && bill.filename) || '')}
      </SettingsSection>
      {/* Somebody's phone, perhaps, which these calls no longer ring once the number has moved. */}
      <StillUsed wordsStand thing={{ kind: 'formerMobile', id: port.phone_number }} unsaved />
      {children}
      <NoteField keep={keep} />
    </>
  )
}

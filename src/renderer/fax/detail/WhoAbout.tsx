/*
 * Shows which client a fax is about and offers to attach, change or create one. The detail model
 * suggests the next step, and that suggestion decides which button is filled and which comes
 * first. Both the create button and the picker's own create entry open the same dialog, held here.
 */
import { useState } from 'react'

import { Quiet, Row } from '#renderer/fax/FaxPane.tsx'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { faxContactOf } from '#renderer/fax/model/faxRules.ts'
import { STATUS_LABEL, type PersonRecord } from '#shared/clients/contacts.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PersonPlusIcon, SearchIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AttachPicker } from './AttachPicker.tsx'
import { CreateContactModal } from './CreateContactModal.tsx'
import type { FaxDetailModel } from './useFaxDetail.ts'

/**
 * The origin is mentioned only if the contact came from this very fax. A new client made from it
 * reads 'New client' with 'created from this fax'; the same person on another fax gets just the
 * status label.
 */
function standing({ status, source }: PersonRecord, faxId: string): string {
  if (source?.kind !== 'fax' || source.fax_id !== faxId) return STATUS_LABEL[status]
  return dots(status === 'new' ? 'New client' : STATUS_LABEL[status], 'created from this fax')
}

/** The fax's client, or the ways to give it one. */
export function WhoAbout({ detail }: { detail: FaxDetailModel }) {
  const { fax, page, client } = detail
  const [creating, setCreating] = useState(false)
  const inbound = fax.direction === 'inbound'
  // Null for a sent fax or one that has a client, which leaves the picker as the only button for
  // choosing one.
  const primary = inbound && !client ? detail.primary : null

  // One element for two possible places: before the picker and filled when creating is suggested,
  // after it and tinted when attaching is. With any other suggestion it isn't shown, and an
  // inbound fax can still reach the dialog through the picker.
  const create = (
    <ActionButton look={primary === 'create' ? 'filled' : 'tinted'} onClick={() => setCreating(true)}>
      <PersonPlusIcon size={16} />
      {FAX_COPY.createContact}
    </ActionButton>
  )

  return (
    <Row label={FAX_COPY.whoAbout}>
      {client && <b>{detail.clientName}</b>}
      {client && inbound && (
        <>
          <Quiet>{standing(client, fax.id)}</Quiet>
          <LinkButton onClick={detail.openClient}>{FAX_COPY.openContact}</LinkButton>
        </>
      )}
      {detail.clientDeleted && <Quiet>{FAX_COPY.clientDeleted}</Quiet>}
      {primary === 'create' && create}
      <AttachPicker
        look={client ? 'quiet' : primary === 'attach' ? 'filled' : 'tinted'}
        people={page.peopleLoaded ? page.people : null}
        number={inbound ? fax.number : null}
        onPick={(personId, name) => void detail.attach(personId, name)}
        onCreate={inbound ? () => setCreating(true) : undefined}
      >
        {!client && <SearchIcon size={16} />}
        {client ? FAX_COPY.change : FAX_COPY.attachToClient}
      </AttachPicker>
      {primary === 'attach' && create}
      {primary === 'create' && <Quiet>{FAX_COPY.referralHint}</Quiet>}
      {creating && (
        <CreateContactModal
          fax={fax}
          office={faxContactOf(fax, page.offices.items)}
          contactsOn={page.contactsOn}
          onClose={() => setCreating(false)}
          onCreated={page.reloadPeople}
        />
      )}
    </Row>
  )
}

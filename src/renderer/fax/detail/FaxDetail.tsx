/*
 * Lays out one fax according to its direction and status. A single detail model and a single file
 * state are made here and handed to the parts below, so they share the same client, busy flag and
 * done state. An inbound fax that can't be opened is replaced by the locked view; otherwise sent
 * faxes show how sending went, received ones can be labelled, given a client and marked done, and
 * the remaining ones show a short text about their arrival. Deleting starts in the page area's
 * menu, but its dialog is held here.
 */
import { useState } from 'react'

import { FaxPane, Line, Quiet, Row, Rows } from '#renderer/fax/FaxPane.tsx'
import type { FaxesPageModel } from '#renderer/fax/list/useFaxesPage.ts'
import { FAX_COPY, FAX_WORDS } from '#renderer/fax/model/faxCopy.ts'
import { faxContactOf, faxNumberName, isUnopenable } from '#renderer/fax/model/faxRules.ts'
import { faxEyebrow, faxMeta, receivedFailureText } from '#renderer/fax/model/faxWords.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { FaxRecord } from '#shared/practice/fax.ts'
import { DoneButton } from '#ui/spine/Done.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { DeleteFaxModal } from './DeleteFaxModal.tsx'
import { FaxLabelPicker } from './FaxLabelPicker.tsx'
import { LockedFax } from './LockedFax.tsx'
import { PageArea } from './PageArea.tsx'
import { SentStatus } from './SentStatus.tsx'
import { useFaxDetail } from './useFaxDetail.ts'
import { useFaxFile } from './useFaxFile.ts'
import { WhoAbout } from './WhoAbout.tsx'
import { WhoSent } from './WhoSent.tsx'

export interface FaxDetailProps {
  fax: FaxRecord
  page: FaxesPageModel
  /**
   * Gets the name typed for an unknown sender together with the fax's own number.
   */
  onSaveSender: (prefill: { name: string; faxNumber: string }) => void
  onDeleted: () => void
}

/** One fax. Key it by the fax, so that nothing carries over to the next. */
export function FaxDetail({ fax, page, onSaveSender, onDeleted }: FaxDetailProps) {
  const { own, contactsOn } = page
  const detail = useFaxDetail(fax, page)
  const file = useFaxFile(fax)
  const [deleting, setDeleting] = useState(false)
  const { direction, status, number } = fax
  const ourName = faxNumberName(fax.faxNumberId, own.numbers, own.released)
  const eyebrow = faxEyebrow(fax, page.now, ourName, own.numbers.length > 1)

  // This return must stay below the hooks above, since React needs them to run in the same order
  // on each render. A missing key may come to light only when the file is read, so the file's code
  // is checked as well as the fax.
  if (direction === 'inbound' && (isUnopenable(fax) || file.code === 'FAX_KEY_MISSING')) {
    return <LockedFax fax={fax} eyebrow={eyebrow} ourName={ourName} />
  }

  const office = faxContactOf(fax, page.offices.items)
  // Prefers the name from the user list. If the sender isn't found there, the user's own fax still
  // says 'you', and another's gives null.
  const sentBy = page.users.find(({ id }) => id === fax.createdBy)?.name ?? (fax.mine ? 'you' : null)
  const received = direction === 'inbound' && status === 'received'
  // Until the offices have loaded, a sender may or may not be among them.
  const officesKnown = contactsOn && page.offices.status === 'ok'
  // Built once and placed in the outbound or the received branch. A fax still arriving, or one
  // that failed to arrive, doesn't render it and so has no delete menu here.
  const pages = <PageArea detail={detail} file={file} onDelete={() => setDeleting(true)} />

  // The done button is for received faxes and is filled only while marking as done is the
  // suggested next step. The question of who sent the fax waits until the offices are known, and
  // needs a number, no matching office and no contact id on the fax. Asking earlier could offer to
  // save an office that is already there.
  return (
    <FaxPane
      eyebrow={eyebrow}
      title={page.titleOf(fax)}
      meta={faxMeta(fax, { isContact: !!office, contactsOn: officesKnown, sentBy })}
      action={
        received && (
          <DoneButton
            look={detail.primary === 'done' && !detail.done ? 'filled' : 'tinted'}
            done={detail.done}
            busy={detail.busy}
            onClick={() => detail.markDone(!detail.done)}
          />
        )
      }
    >
      {direction === 'outbound' ? (
        <>
          <SentStatus detail={detail} />
          <Rows>
            <WhoAbout detail={detail} />
          </Rows>
          {pages}
        </>
      ) : received ? (
        <>
          <Rows>
            <Row label={FAX_COPY.whatIsIt}>
              <FaxLabelPicker fax={fax} saved={page.labels} busy={detail.busy} onPick={detail.setLabel} />
            </Row>
            <WhoAbout detail={detail} />
            {officesKnown && number && !office && !fax.faxContactId && (
              <Row label={FAX_COPY.whoSent}>
                <WhoSent onSave={(name) => onSaveSender({ name, faxNumber: number })} />
              </Row>
            )}
          </Rows>
          {pages}
        </>
      ) : status === 'receiving' ? (
        <p>{FAX_COPY.receivingText}</p>
      ) : (
        <div>
          <Line>
            <StatusDot tone="attention" label={FAX_WORDS.didntArrive} />
            <b>{FAX_WORDS.didntArrive}</b>
          </Line>
          <Quiet>{receivedFailureText(office?.name ?? formatPhone(number))}</Quiet>
        </div>
      )}
      {deleting && <DeleteFaxModal fax={fax} page={page} onClose={() => setDeleting(false)} onDeleted={onDeleted} />}
    </FaxPane>
  )
}

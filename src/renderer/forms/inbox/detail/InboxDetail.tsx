/*
 * Shows one inbox item, a single form or a packet of several, with its sender and everything that
 * can be done with it. Who wrote it and which number to reach are worked out first, and the
 * buttons, notes and heading all build on that. Changing the status, exporting a PDF and saving a
 * file go through one shared action, so they share its busy state and its place for errors. The
 * forms are loaded together and drawn in the order of the item’s rows. A tick still waiting in the
 * list is withdrawn whenever the item is changed or deleted here.
 */
import { useContext, useId, useMemo, useState } from 'react'

import './inboxDetail.css'
import { usePhoneNow } from '#renderer/data/clients/usePastOwners.ts'
import { useReach, whichPhoneNote } from '#renderer/data/clients/useReach.ts'
import { useWhoWrote } from '#renderer/data/clients/whoWrote.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { FORMS_INBOX_SPINE_COPY as COPY } from '#renderer/forms/inbox/inboxCopy.ts'
import { detailEyebrow, formName, senderOf, submissionIdsOf, type InboxItem } from '#renderer/forms/inbox/inboxItems.ts'
import type { Inbox } from '#renderer/forms/inbox/useInbox.ts'
import { SENT_KEY, SENT_LIVE } from '#renderer/forms/sent/useSentList.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { openContactOf } from '#renderer/frame/shell/openContactOf.ts'
import { useLastContact } from '#renderer/messages/useLastContact.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { ExportResult, SubmissionStatus } from '#shared/forms/formsInbox.ts'
import { shortWhen } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CheckIcon, LockIcon, ResetIcon, SpamIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DetailPane } from '#ui/page/DetailPane.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { showWhenMounted } from '#ui/showWhenMounted.ts'
import { DONE_TIMING } from '#ui/spine/doneController.ts'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'
import { SpineDoneContext } from '#ui/spine/spineDone.ts'
import { useBriefly } from '#ui/useBriefly.ts'

import { FormBlock } from './FormBlock.tsx'
import { DeleteDialog, ZipDialog } from './InboxDialogs.tsx'
import { useFaxThis } from './useFaxThis.ts'

/**
 * What the main button does from each status. Both `spam` and `done` lead back to `new`, so a
 * submission taken out of spam has to be dealt with like any other.
 */
const PRIMARY_ACTION = {
  new: { label: 'Done', status: 'done' },
  spam: { label: 'Not spam', status: 'new' },
  done: { label: 'Move to New', status: 'new' },
} as const

interface InboxDetailProps {
  item: InboxItem
  inbox: Pick<Inbox, 'setStatus' | 'remove'>
  now: number
  onNavigate: (path: string) => void
}

export function InboxDetail({ item, inbox, now, onNavigate }: InboxDetailProps) {
  const ids = submissionIdsOf(item)
  // Memoized so that the hooks below get the same object for as long as the item is the same.
  const sender = useMemo(() => senderOf(item), [item])
  const contact = useWhoWrote(sender)
  const given = usePhoneNow(item.phone, item.receivedAt, item.name)
  // The contact’s first number serves only as a stand-by for when the submission yields none.
  const known = contact?.phones[0] ?? ''
  const { phone, call, text, hint } = useReach(given || known)
  // One of several may be the other parent's, even if the form was sent with it.
  const phoneNote = contact && whichPhoneNote(phone, contact)
  // Each colleague has an inbox of their own, where a form stays new whoever has answered it.
  const lastContactAt = useLastContact(phone, item.receivedAt)
  const faxThis = useFaxThis(ids, sender)
  const hintId = useId()
  const timeZone = useSettingsSnapshot().data?.practice.timezone ?? null
  // There may be no list around this pane, so each use has to allow for a missing controller.
  const listTicks = useContext(SpineDoneContext)?.controller
  const [dialog, setDialog] = useState<'zip' | 'delete' | null>(null)
  const [notice, setNotice] = useState<string | null>(null)
  // How many files the last ZIP went without; 0 shows no warning.
  const [missing, setMissing] = useState(0)
  // The offer to undo ends by itself after `DONE_TIMING.undoMs`.
  const [canUndo, offerUndo, endUndo] = useBriefly(DONE_TIMING.undoMs)
  const { data: details, loading } = useLoad({
    key: ['forms', 'submissions', ids],
    // A submission that can’t be opened becomes `null` and doesn’t fail the others. It also holds
    // its place, which matters because the rows below find their details by position.
    load: () => Promise.all(ids.map((id) => window.kivo.formsInbox.get(id).catch(() => null))),
  })

  const action = useAction(
    async (_key: string, work: () => Promise<ExportResult | void>, success?: string) => {
      // The messages of the previous action go first, so an old “PDF saved.” can’t stand beside a
      // new error.
      setNotice(null)
      setMissing(0)
      // A rejected call is turned into the same shape as a reported failure, so both are handled
      // alike from here on.
      const result = await work().catch(() => ({ ok: false, error: COPY.failed }))
      if (result?.ok && success) setNotice(success)
      // Closing the save dialog is no failure, so a canceled result is passed on as nothing at
      // all.
      return result && 'canceled' in result ? undefined : result
    },
    { failure: COPY.failed, check: ['forms', 'inbox'], inline: true, keyOf: (key) => key },
  )

  function changeStatus(status: SubmissionStatus) {
    // Any new choice ends the earlier offer, also when the choice is Undo itself, which comes
    // through here with `new`.
    endUndo()
    // A tick in the list that is still waiting would overwrite this choice.
    listTicks?.undo(item.key)
    // Undo is offered only once the status has been saved. If saving fails, the offer is never
    // made.
    action.run('status', async () => {
      await inbox.setStatus(ids, status)
      if (status === 'done') offerUndo()
    })
  }

  const primary = PRIMARY_ACTION[item.status]
  // One opened form is enough to export: with 3 forms of which 1 failed, the buttons work, and
  // with all 3 failed they don’t. They also wait until the details have loaded.
  const cannotExport = action.busy || !details?.some(Boolean)
  // Shared by Call and Text. A disabled button gives its reason as a tooltip, and the hint below
  // the buttons is tied to both for screen readers.
  const reachButton = (label: string, { enabled, reason }: typeof call, onClick: (number: string) => void) => (
    <ActionButton
      disabled={!enabled}
      title={reason ?? undefined}
      aria-describedby={hint ? hintId : undefined}
      onClick={() => phone && onClick(phone)}
    >
      {label}
    </ActionButton>
  )
  // When it isn’t certain whose number it is, the heading leaves it out and the note below the
  // buttons explains. Otherwise the number on the submission goes before the contact’s.
  const number = phoneNote ? null : (item.phone ?? known)
  // A parent may fill out what was sent for a child, and sign with their own name.
  const sendId = item.rows[0]?.packet?.sessionId ?? ''
  const sentFor = useLoad({
    key: [...SENT_KEY, 'sentFor', sendId],
    // Runs only for items that came from a sent packet; `enabled` keeps the empty id from being
    // asked for.
    load: () => window.kivo.formsSent.get(sendId),
    live: SENT_LIVE,
    enabled: sendId !== '',
  }).data?.recipient_name
  // Stays false until the recipient is known, and also when the two names could be one person’s,
  // so “For …” appears only for names that clearly differ.
  const isForOther = !!sentFor && !mayBeSamePerson(sentFor, item.name)
  // A number that `formatPhone` gives nothing for is shown as it was written, so it isn’t lost.
  const who = dots(isForOther && `For ${sentFor}`, number && (formatPhone(number) || number), item.email)

  return (
    <DetailPane>
      <header className="kivo-inbox-detail__head">
        <SectionMarker variant="eyebrow">{detailEyebrow(item, now)}</SectionMarker>
        <h2 className="kivo-inbox-detail__name">{item.name}</h2>
        {(who || item.tags.length > 0) && <p>{dots(who, item.tags.length > 0 && `Tagged ${item.tags.join(', ')}`)}</p>}
        {item.status === 'new' && lastContactAt > item.receivedAt && (
          <p>
            {/* A talk counts at each of a contact's numbers, so it may have been with the other parent. */}
            Your practice has talked with or texted{' '}
            {phoneNote ? 'somebody at one of their numbers' : formatPhone(phone)} since: {shortWhen(lastContactAt, now)}
          </p>
        )}
        <p className="kivo-inbox-detail__privacy">
          <LockIcon size={14} />
          {COPY.privacy}
        </p>
      </header>

      <div className="kivo-inbox-detail__controls">
        <div className="kivo-inbox-detail__actions">
          {/* Not `disabled`, which would drop the focus. */}
          <ActionButton
            look="filled"
            aria-disabled={action.busy}
            // The second click of a double click would move it straight back.
            onClick={({ detail: clicks }) => action.busy || clicks > 1 || changeStatus(primary.status)}
          >
            {item.status === 'new' ? <CheckIcon size={16} /> : <ResetIcon size={16} />}
            {primary.label}
          </ActionButton>
          {reachButton('Call', call, (number) => openDialer(number))}
          {reachButton('Text', text, (number) => onNavigate(`/messages/${encodeURIComponent(number)}`))}
          {(contact || phone || item.email) && (
            <ActionButton onClick={() => openContactOf(sender, contact?.person_id, phone)}>Open contact</ActionButton>
          )}
          <ActionButton
            disabled={cannotExport}
            onClick={() => action.run('pdf', () => window.kivo.formsInbox.exportPdf(ids), 'PDF saved.')}
          >
            Download PDF
          </ActionButton>
          <ActionButton disabled={cannotExport} aria-busy={faxThis.busy} onClick={() => faxThis.run()}>
            Fax this
          </ActionButton>
          <RowMenu
            label="More actions"
            items={[
              {
                label: 'Export encrypted ZIP…',
                icon: <LockIcon size={16} />,
                disabled: cannotExport,
                onSelect: () => setDialog('zip'),
              },
              'divider',
              item.status !== 'spam' && {
                label: 'Mark as spam',
                icon: <SpamIcon size={16} />,
                disabled: action.busy,
                // Takes the same path as the main button, so it ends a running undo offer and
                // withdraws a waiting tick too.
                onSelect: () => changeStatus('spam'),
              },
              item.status !== 'spam' && 'divider',
              { label: 'Delete from this computer', danger: true, onSelect: () => setDialog('delete') },
            ]}
          />
        </div>
        {hint && <p id={hintId}>{hint}</p>}
        {phoneNote && <p>{phoneNote}</p>}
        {action.error && (
          <p ref={showWhenMounted} role="alert">
            {action.error}
          </p>
        )}
        {missing > 0 && (
          <p ref={showWhenMounted} role="alert">
            {COPY.zipIncomplete(missing)}
          </p>
        )}
        {notice && <p role="status">{notice}</p>}
        {canUndo && item.status === 'done' && (
          <p className="kivo-inbox-detail__undo" role="status">
            <CheckIcon size={16} />
            {COPY.doneToast}
            <LinkButton onClick={() => changeStatus('new')}>Undo</LinkButton>
          </p>
        )}
      </div>

      {loading && <p role="status">Opening…</p>}
      {details &&
        item.rows.map((row, at) => {
          const { submission_id: id } = row
          // Relies on `ids` and `item.rows` having the same order. A `null` here gets a message in
          // its own place, and the other forms are still drawn.
          const detail = details[at]
          if (!detail) return <p key={id} role="alert">{`“${formName(row)}” couldn’t be opened on this computer.`}</p>
          // Submission, field and index together tell one file’s save from another’s. No success
          // text is passed, so a saved file sets no notice.
          const save = (fieldId: string, index: number) =>
            action.run(`${id} ${fieldId} ${index}`, () => window.kivo.formsInbox.saveAttachment(id, fieldId, index))
          return (
            <FormBlock
              key={id}
              detail={detail}
              inPacket={item.kind === 'packet'}
              from={mayBeSamePerson(detail.name, item.name) ? null : detail.name}
              timeZone={timeZone}
              now={now}
              onSave={save}
            />
          )
        })}

      {dialog === 'zip' && (
        <ZipDialog
          ids={ids}
          onClose={() => setDialog(null)}
          onSaved={(lacks) => {
            // Both are set together, so the pane shows either the warning or the success: with 2
            // files lacking only the warning, with 0 only “saved”.
            setMissing(lacks)
            setNotice(lacks > 0 ? null : COPY.zipSaved)
          }}
        />
      )}
      {dialog === 'delete' && (
        <DeleteDialog
          item={item}
          hasFiles={details?.some((detail) => detail?.answers.some(({ kind }) => kind === 'files')) ?? false}
          onClose={() => setDialog(null)}
          remove={() => inbox.remove(ids).then(() => listTicks?.undo(item.key))}
        />
      )}
    </DetailPane>
  )
}

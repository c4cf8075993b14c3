/*
 * Shows one send in full: its status, warnings and actions, then its forms and its reminders. The
 * row handed in by the page is enough for the header, the progress and the reminders, while the
 * email address and the single forms come from a separate load. While that load runs or after it
 * fails, the rest of the pane still shows, and the forms card says what is wrong. Rules and
 * wording come from sentWords, judged at the now that the page passes, so pane and list agree.
 */
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'

import './sentDetail.css'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { usePacketForms } from '#renderer/forms/packets/usePackets.ts'
import { submissionPath } from '#renderer/frame/shell/navigation.ts'
import type { SentItem, SentRow } from '#shared/forms/formsSent.ts'
import { dots } from '#shared/values/words.ts'
import { AlertTriangleIcon, CheckCircleIcon, CircleIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DetailPane } from '#ui/page/DetailPane.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { Progress } from './Progress.tsx'
import { SentActions } from './SentActions.tsx'
import {
  atRisk,
  detailSubtitle,
  itemState,
  lostForms,
  lostNote,
  reminderLines,
  riskNote,
  statusLabel,
  tabOf,
} from './sentWords.ts'
import { readDetail, SENT_KEY, SENT_LIVE } from './useSentList.ts'

interface SentDetailPaneProps {
  row: SentRow
  admin: boolean
  now: number
  /**
   * Takes a path within the app, such as the one submissionPath builds.
   */
  onNavigate: (path: string) => void
  /**
   * Handed on to SentActions, which calls it after a successful reactivation.
   */
  onReactivated: () => void
}

/** Give it the send's id as its key, so that a late result never shows under another client. */
export function SentDetailPane({ row, admin, now, onNavigate, onReactivated }: SentDetailPaneProps) {
  // The key starts with SENT_KEY, the key that SentActions reloads after an action, and ends with
  // the row's id, so that each send has its own entry.
  const detail = useLoad({ key: [...SENT_KEY, 'detail', row.id], load: () => readDetail(row.id), live: SENT_LIVE })
  const zone = usePracticeZone()
  const status = statusLabel(row, now)
  const forms = usePacketForms()
  // Only a waiting send is checked, since the note says that the client can't finish, which no
  // longer matters for a complete or expired one. lostForms returns nothing until both the items
  // and the packet forms are there, so no form is called deleted merely because a list is still
  // loading.
  const lost = tabOf(row, now) === 'waiting' ? lostForms(detail.data?.items, forms.data) : []

  // The two warnings are independent and may show together: one is about forms that can't be
  // opened, the other about time running out. Both are left out unless the send is waiting.
  // Reminder lines have no id, so their position is their key; they hold no state, and a new line
  // in between only changes text.
  return (
    <DetailPane narrow>
      <header className="kivo-sent-detail__head">
        <h2>{row.recipient_name}</h2>
        <StatusTag tone={status.tone}>{status.text}</StatusTag>
        {/* Two clients may have one name. */}
        <p>{dots(detailSubtitle(row, now, zone), detail.data?.recipient_email)}</p>
      </header>
      {lost.length > 0 && (
        <p className="kivo-sent-detail__risk">
          <AlertTriangleIcon size={16} />
          {lostNote(lost)}
        </p>
      )}
      {atRisk(row, now) && (
        <p className="kivo-sent-detail__risk">
          <AlertTriangleIcon size={16} />
          {riskNote(row, now)}
        </p>
      )}
      <SentActions row={row} detail={detail.data} admin={admin} now={now} onReactivated={onReactivated} />

      <section className="kivo-card" aria-label="Forms in this packet">
        <div className="kivo-sent-detail__card-head">
          <h3 className="kivo-text-heading">Forms in this packet</h3>
          <Progress done={row.items_completed} total={row.items_total} />
        </div>
        <ul className="kivo-sent-detail__lines">
          {detail.loading && <li>Loading…</li>}
          {detail.failed && (
            <li>
              <span>The forms couldn’t be loaded.</span>
              <LinkButton onClick={() => void detail.reload()}>Try again</LinkButton>
            </li>
          )}
          {detail.data?.items.map((item) => (
            <FormLine key={item.form_id} item={item} now={now} onNavigate={onNavigate} />
          ))}
        </ul>
      </section>

      <section className="kivo-card" aria-label="Reminders">
        <h3 className="kivo-text-heading">Reminders</h3>
        <p className="kivo-text-quiet">Sent for you by email, 3 days and 1 day before it’s due. Nothing to set.</p>
        <ul className="kivo-sent-detail__lines">
          {reminderLines(row, now).map(({ title, time, upcoming }, index) => (
            <li key={index} data-upcoming={upcoming}>
              <span>{title}</span>
              <small>{time}</small>
            </li>
          ))}
        </ul>
      </section>
    </DetailPane>
  )
}

/**
 * The Open link needs a submission id besides the submitted status, because the path is built from
 * the submission and the form. A form without that id still counts as done but can't be opened
 * from here.
 */
function FormLine({ item, now, onNavigate }: { item: SentItem } & Pick<SentDetailPaneProps, 'now' | 'onNavigate'>) {
  const { submission_id, form_id } = item
  const done = item.status === 'submitted'
  return (
    <li>
      <i className="kivo-sent-detail__mark" data-done={done} title={done ? 'Done' : 'Not done'}>
        {done ? <CheckCircleIcon size={18} /> : <CircleIcon size={18} />}
      </i>
      <span>
        {item.form_name}
        <small>{itemState(item, now)}</small>
      </span>
      {done && submission_id && (
        <LinkButton onClick={() => onNavigate(submissionPath(submission_id, form_id))}>Open</LinkButton>
      )}
    </li>
  )
}

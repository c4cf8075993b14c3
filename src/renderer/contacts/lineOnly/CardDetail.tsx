/*
 * Shows one saved contact in a side pane: its details, ways to get in touch, notes and recent
 * activity. Activity is read by phone number, while changes go to the card by its id. Two pieces
 * of state open the overlays: editing mounts the card dialog, and a chosen line mounts the secure
 * chat invitation. That line is worked out on the click, before the invitation appears, and a
 * created session leads on to its own page.
 */
import { lazy, Suspense, useState } from 'react'

import './cardDetail.css'
import { contactLineId } from '#renderer/calls/place/contactLineId.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { ContactCard } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { myLines, type LineRecord } from '#shared/lines/lines.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { MailIcon, PencilIcon, ShieldIcon, XIcon } from '#ui/icons/icons.ts'
import { DetailPane } from '#ui/page/DetailPane.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

import { ActivityList } from './ActivityList.tsx'
import { CardDialog } from './CardDialog.tsx'
import { CardActions, CardAvatar, CardNotes, CardSection, LabelTag, RemoveCard } from './CardParts.tsx'
import { cardName, mailtoOf } from './cardRules.ts'
import { countOf, isCut, useNumberActivity } from './useNumberActivity.ts'

/**
 * React's lazy needs a module with a default export, so the named one is wrapped. The import runs
 * when the invitation is first rendered.
 */
const SecureChatInviteModal = lazy(async () => ({
  default: (await import('#renderer/messages/secure/SecureChatInviteModal.tsx')).SecureChatInviteModal,
}))

const LIMITS = { messages: 20, calls: 30, total: 30 }
/**
 * Fewer than LIMITS lets in. The counts are taken from the activity itself, so this cut doesn't
 * lower them.
 */
const ROWS_SHOWN = 15

/** The line on which this client was last in touch. If that can't text, another of the person's own. */
async function textLineFor(phone: string, lines: readonly LineRecord[]): Promise<string> {
  // Only the person's own lines are offered for the lookup, so a colleague's line isn't proposed
  // as the last one used.
  const own = myLines(lines)
  const last = await contactLineId(
    phone,
    own.map(({ id }) => id),
  )
  const texting = own.filter(({ sms_enabled }) => sms_enabled)
  // The order of choice is the last line if it can text, the first own line that can, any own
  // line, then any line at all. With own lines A (no texting), B and C (both texting), a last line
  // of A gives B, and a last line of C gives C. Without any line the result is an empty string.
  return (texting.find(({ id }) => id === last) ?? texting[0] ?? own[0] ?? lines[0])?.id ?? ''
}

export interface CardDetailProps {
  card: ContactCard
  lines: LineRecord[]
  onClose: () => void
}

/**
 * The overlays, the invitation's line and the note draft inside CardNotes live as long as this
 * component does. A caller that switches cards must remount it with a key, or they would stay open
 * over the next card.
 */
export function CardDetail({ card, lines, onClose }: CardDetailProps) {
  const { id, phone_norm: phone, email, company, label } = card
  const name = cardName(card)
  useFocusBack()
  const [editing, setEditing] = useState(false)
  /** The line from which the client is invited to a secure chat. */
  const [inviteFrom, setInviteFrom] = useState<string | null>(null)
  // Null means that no invitation is open, and an empty string still opens one. Closing sets it
  // back to null, so the next click looks for the line afresh.
  const invite = useAction(async () => setInviteFrom(await textLineFor(phone, lines)))
  const activity = useNumberActivity(phone, LIMITS)
  /** Only the newest are read, and their number isn't everything that was said. */
  const isWhole = activity.data && activity.data.rows.length < LIMITS.total && !isCut(activity, LIMITS)
  const mail = useAction(() => window.kivo.system.openExternal(mailtoOf(email)), {
    failure: 'Couldn’t open your mail app.',
  })
  // Entries with an empty value are dropped when the list is drawn, so a card without a company
  // has no "Company" row. The terms serve as React keys and must stay distinct.
  const details = [
    ['Phone', formatPhone(phone)],
    ['Email', email],
    ['Company', company],
    ['Type', label && <LabelTag key="label" label={label} />],
  ] as const

  return (
    <DetailPane narrow>
      <header className="kivo-flow-row">
        <CardAvatar name={card.display_name} large />
        <div className="kivo-card-detail__who">
          <h2 className="kivo-card-detail__name">{name}</h2>
          <LabelTag label={label} />
          <p className="kivo-card-detail__sub">{dots(card.display_name && formatPhone(phone), company)}</p>
        </div>
        <ActionButton look="icon" aria-label="Edit contact" onClick={() => setEditing(true)}>
          <PencilIcon size={16} />
        </ActionButton>
        <ActionButton look="icon" aria-label="Close" onClick={onClose}>
          <XIcon size={16} />
        </ActionButton>
      </header>
      <CardActions phone={phone} lines={lines}>
        {email && (
          <ActionButton onClick={mail.run}>
            <MailIcon size={16} />
            Email
          </ActionButton>
        )}
        <ActionButton busy={invite.busy} onClick={invite.run}>
          <ShieldIcon size={16} />
          Secure Chat
        </ActionButton>
      </CardActions>
      <CardSection title="Details">
        <dl className="kivo-card-detail__details">
          {details.map(
            ([term, value]) =>
              value && (
                <div key={term}>
                  <dt>{term}</dt>
                  <dd>{value}</dd>
                </div>
              ),
          )}
        </dl>
      </CardSection>
      {isWhole && (
        <div className="kivo-card-detail__counts">
          <p>
            <b>{countOf(activity, 'message')}</b> Messages
          </p>
          <p>
            <b>{countOf(activity, 'call')}</b> Calls
          </p>
        </div>
      )}
      <CardNotes phone={phone} notes={card.notes} onSave={(change) => window.kivo.contacts.update(id, change)} />
      <CardSection title="Recent Activity">
        <ActivityList activity={activity} max={ROWS_SHOWN} />
      </CardSection>
      <RemoveCard card={card} />

      {editing && <CardDialog card={card} onClose={() => setEditing(false)} />}
      {inviteFrom !== null && (
        <Suspense>
          <SecureChatInviteModal
            open
            lines={lines}
            patientPhone={phone}
            lineId={inviteFrom}
            onSessionCreated={(sessionId) => navigateTo(`/secure-chat/${encodeURIComponent(sessionId)}`)}
            onClose={() => setInviteFrom(null)}
          />
        </Suspense>
      )}
    </DetailPane>
  )
}

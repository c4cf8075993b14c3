/*
 * Shows who a website visitor is: their name, whether they are in Contacts, the day of the chat
 * and how to reach them. A contact that was found decides the name, the tag and the label of the
 * contact button; without one, the session and the details left have to do.
 */
import './webChatPanel.css'
import { usePhoneNow } from '#renderer/data/clients/usePastOwners.ts'
import { openContactOf } from '#renderer/frame/shell/openContactOf.ts'
import { STATUS_LABEL } from '#shared/clients/contacts.ts'
import { dayLabel } from '#shared/time/day.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useNow } from '#ui/useNow.ts'

import { useCallVisitor, useSavedContact } from './useVisitor.ts'
import type { WebChatThreadProps } from './WebChatThread.tsx'
import { reachLine, UNKNOWN_VISITOR, visitorName } from './webChatWords.ts'

export function WebChatPanel({ session, details, lines }: Omit<WebChatThreadProps, 'onText'>) {
  // The buttons to call and to open a contact depend on this result, while the line under "From"
  // is made from `details` itself.
  const phone = usePhoneNow(details?.phone, details?.at ?? null, details?.name)
  // A contact may come without a status, and the tag then reads "In Contacts".
  const saved = useSavedContact(details)
  const call = useCallVisitor(lines)
  // Stands in for the start of the chat too, if `created_at` can't be parsed.
  const now = useNow().getTime()
  // The name in Contacts wins over the one the visitor gave. If no name is found anywhere, this is
  // `UNKNOWN_VISITOR`, and a question mark takes the place of the avatar.
  const name = saved?.name ?? visitorName(session, details)

  return (
    <aside className="kivo-web-chat-panel" aria-label="Visitor">
      <header className="kivo-web-chat-panel__head">
        {name === UNKNOWN_VISITOR ? (
          <span className="kivo-web-chat-panel__unknown" aria-hidden>
            ?
          </span>
        ) : (
          <Avatar name={name} size={40} tone="soft" />
        )}
        <div>
          <h2>{name}</h2>
          <StatusTag tone={saved?.status === STATUS_LABEL.new ? 'attention' : 'neutral'}>
            {saved ? (saved.status ?? 'In Contacts') : 'Not saved to Contacts'}
          </StatusTag>
        </div>
      </header>
      <section className="kivo-web-chat-panel__from">
        <h3>From</h3>
        <p>Website chat · {dayLabel(Date.parse(session.created_at) || now, now)}</p>
        <p className="kivo-text-quiet">{reachLine(details) ?? 'No phone number or email left'}</p>
        {phone && <LinkButton onClick={() => call(phone)}>Call back</LinkButton>}
      </section>
      {phone && (
        <footer className="kivo-web-chat-panel__foot">
          <LinkButton onClick={() => details && openContactOf(details, saved?.personId ?? undefined, phone)}>
            {saved ? 'Open contact' : 'Add to contacts'}
          </LinkButton>
        </footer>
      )}
    </aside>
  )
}

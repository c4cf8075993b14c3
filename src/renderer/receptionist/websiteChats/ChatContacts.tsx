/*
 * Lists what visitors left in the website chat's contact form, each with a phone number to call,
 * an email address, the message and a link to the chat it came from. Contacts, chat sessions and
 * waiting visitors are loaded separately and matched by id while rendering. Calling goes through
 * `useCallVisitor`, and reading a chat is handed to the parent through `onRead`. `VisitorDone`
 * takes a visitor off the waiting list and can put them back.
 */
import { useState } from 'react'

import './chatbotPage.css'
import { usePhoneNow } from '#renderer/data/clients/usePastOwners.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { useCallVisitor } from '#renderer/messages/website/useVisitor.ts'
import {
  markVisitorDone,
  useContactsSeen,
  useWaitingVisitors,
  useWebContacts,
  useWebSessions,
} from '#renderer/messages/website/useWebChats.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { cleanEmail, type WebChatContact } from '#shared/messages/webChat.ts'
import { shortWhen } from '#shared/time/day.ts'
import { MailIcon, PhoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { DoneButton } from '#ui/spine/Done.tsx'
import { useNow } from '#ui/useNow.ts'

/**
 * `toSorted` copies, so the loaded list keeps its order. The dates are compared as text, which
 * gives the order in time only while all of them are written in the same format.
 */
const newestFirst = (contacts: readonly WebChatContact[]) =>
  contacts.toSorted((one, other) => other.created_at.localeCompare(one.created_at))

/** For whoever was reached elsewhere, or needs no answer: Kivo sees only calls and texts. */
function VisitorDone({ id, waits }: { id: string; waits: boolean }) {
  // Remembers that the visitor was marked here, so the button stays for an undo. It lasts only as
  // long as this component: after leaving the contacts, a done visitor has no button.
  const [canUndo, setCanUndo] = useState(false)
  const mark = useAction(
    async () => {
      // Set before the request. Once the visitor leaves the waiting list `waits` turns false, and
      // without this the button would vanish in that moment.
      setCanUndo(true)
      // `waits` picks the direction: true marks the visitor done, false takes that back.
      await markVisitorDone(id, waits)
    },
    { failure: 'Couldn’t change it. Try again.' },
  )
  if (!waits && !canUndo) return null
  // A click made with the keyboard has a count of 0 and a single mouse click 1, so both run the
  // action. Only the later clicks of a quick series are skipped.
  return (
    <p className="kivo-flow-row">
      {!waits && <span role="status">Marked done</span>}
      {/* One button, so that the keyboard stays on it. The second click of a double click would undo the first. */}
      <DoneButton done={!waits} onClick={({ detail: clicks }) => clicks > 1 || mark.run()} />
    </p>
  )
}

interface VisitorPhoneProps {
  phone: string | undefined
  name: string | undefined
  /** When they left it. */
  at: string
  /**
   * Gets the number that `usePhoneNow` returned, which need not be the one typed into the form.
   */
  onCall: (phone: string) => void
}

function VisitorPhone({ phone, name, at, onCall }: VisitorPhoneProps) {
  // Without a number to reach them at, the whole row is left out.
  const reach = usePhoneNow(phone, at, name)
  return (
    reach && (
      <p className="kivo-chatbot-page__reach">
        <PhoneIcon size={14} />
        <LinkButton label={`Call ${name || 'them'} at ${formatPhone(reach)}`} onClick={() => onCall(reach)}>
          {formatPhone(reach)}
        </LinkButton>
      </p>
    )
  )
}

interface ChatContactsProps {
  lines: readonly LineRecord[]
  onRead: (sessionId: string) => void
}

/** What visitors left in the chat's contact form, newest first. */
export function ChatContacts({ lines, onRead }: ChatContactsProps) {
  const call = useCallVisitor(lines)
  const contacts = useWebContacts()
  // Until the sessions have loaded the list is empty, so contacts appear first without their link
  // to the chat.
  const sessions = useWebSessions().data ?? []
  const now = useNow().getTime()
  useContactsSeen('contacts', contacts.data)
  // Being on this list is what makes a contact count as waiting; the contact record itself isn't
  // asked.
  const { visitors } = useWaitingVisitors()
  return (
    <section className="kivo-chatbot-page__contacts" aria-label="Contacts">
      <Loaded from={contacts} what="contact submissions">
        {(all) =>
          all.length === 0 ? (
            <EmptyState icon={<MailIcon size={22} />} title="No contact submissions yet" />
          ) : (
            newestFirst(all).map(({ id, visitor_name, created_at, phone, message, ...contact }) => {
              const email = cleanEmail(contact.email)
              // A name of blanks only becomes an empty string, which `||` below replaces with
              // "Visitor" in the heading and "them" in the labels.
              const name = visitor_name?.trim()
              // Either id is enough to link a chat to its contact. Sessions without messages are
              // passed over, since there would be nothing to read.
              const chat = sessions.find(
                (one) => one.message_count > 0 && (one.contact_id === id || one.session_id === contact.session_id),
              )
              return (
                <article key={id} className="kivo-chatbot-page__contact">
                  <header>
                    <h2>{name || 'Visitor'}</h2>
                    <span>{shortWhen(Date.parse(created_at), now)}</span>
                  </header>
                  <VisitorPhone phone={phone?.trim()} name={name} at={created_at} onCall={call} />
                  {email && (
                    <p className="kivo-chatbot-page__reach">
                      <MailIcon size={14} />
                      {email}
                    </p>
                  )}
                  {message && <p className="kivo-chatbot-page__message">{message}</p>}
                  {/* Whoever told the assistant of a crisis may have left no more than a number. */}
                  {chat && (
                    <p>
                      <LinkButton
                        label={`Read the chat with ${name || 'them'}`}
                        onClick={() => onRead(chat.session_id)}
                      >
                        Read the chat
                      </LinkButton>
                    </p>
                  )}
                  <VisitorDone id={id} waits={visitors.some((one) => one.id === id)} />
                </article>
              )
            })
          )
        }
      </Loaded>
    </section>
  )
}

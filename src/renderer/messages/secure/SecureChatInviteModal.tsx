/*
 * Invites a client to a secure chat, by text if the line can text and otherwise by email. The
 * dialog loads the contact, works out the route and says why an invite can't go out. Sending first
 * creates the chat and then sends its link, and the chat is kept between attempts so that a retry
 * sends the same link. Closing the dialog ends a chat that nobody can have been invited to.
 */
import './secureInvite.css'
import { useRef, type ReactNode } from 'react'

import { useChannelPref } from '#renderer/data/clients/useChannelPref.ts'
import { useReach } from '#renderer/data/clients/useReach.ts'
import { useSharersNote } from '#renderer/data/clients/useSharersNote.ts'
import { useEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { usePracticeName } from '#renderer/frame/practice/usePractice.ts'
import { permitFor } from '#shared/clients/clientReach.ts'
import { normalizePhone } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { firstName } from '#shared/values/words.ts'
import { cx } from '#ui/cx.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { AlertCircleIcon, ClockIcon, MailIcon, MessageIcon, SendIcon } from '#ui/icons/icons.ts'
import { useToast } from '#ui/useToast.ts'

import { inviteWording } from './secureChatWords.ts'
import { reloadSecureChats } from './useSecureChats.ts'

const FAILED = 'The invite wasn’t sent. Try again.'
const UNKNOWN = 'Kivo can’t tell whether the invite went out. Sending again sends the same link.'

export interface SecureChatInviteModalProps {
  open: boolean
  onClose: () => void
  lines: readonly LineRecord[]
  patientPhone: string
  lineId: string
  onSessionCreated: (sessionId: string) => unknown
}

/**
 * Closing unmounts the dialog, which also forgets its chat. The key does the same when the line or
 * the phone changes while it is open.
 */
export function SecureChatInviteModal({ open, ...props }: SecureChatInviteModalProps) {
  // A chat that was created for one client must never be reused for another.
  return open && <InviteDialog key={`${props.lineId} ${props.patientPhone}`} {...props} />
}

type InviteDialogProps = Omit<SecureChatInviteModalProps, 'open'>

function useInvite({ lineId, patientPhone, onClose, onSessionCreated }: InviteDialogProps, email: string | undefined) {
  const toast = useToast()
  // A ref, because the chat must outlast failed attempts and nothing on screen depends on it.
  // mayBeInvited is set once and never cleared.
  const chat = useRef<{ session_id: string; invite_url: string; mayBeInvited?: true }>(null)
  const phone = normalizePhone(patientPhone) ?? patientPhone

  async function sendInvite() {
    // Only the first attempt creates a chat. If creating it throws, the ref stays null and the
    // next attempt tries again.
    chat.current ??= await window.kivo.secureChat.createSession(lineId, phone, email)
    const created = chat.current
    // Used for both routes, whatever its name says. The email address was already handed over when
    // the chat was created.
    const { ok, unknown } = await window.kivo.secureChat.sendInviteSms(created.invite_url)
    // An unknown outcome colours later ones. If the first attempt is unknown and the second
    // plainly fails, the code is still UNKNOWN, because the first invite may have arrived. A plain
    // failure on its own has no code and shows the general message.
    if (ok || unknown) created.mayBeInvited = true
    return ok ? { ok, sessionId: created.session_id } : { ok, code: created.mayBeInvited && 'UNKNOWN' }
  }

  const send = useAction(sendInvite, {
    check: ['messages', 'secureChats'],
    inline: true,
    failure: FAILED,
    codes: { UNKNOWN },
    // Calls onClose and not cancel, since the chat is now in use. The parent gets the session
    // after the dialog has been told to close.
    onDone: ({ sessionId }) => {
      toast.success('Invite sent')
      onClose()
      onSessionCreated(sessionId)
    },
  })

  /** A chat that nobody was invited to would stand in the list as "Invite sent". If it can't be ended, it expires. */
  function cancel() {
    // While a send is running the invite may still go out, so the chat isn't ended then either.
    const unused = chat.current?.mayBeInvited || send.busy ? null : chat.current
    // Not awaited, so the dialog closes at once and a failure is only reported.
    if (unused) void window.kivo.secureChat.closeSession(unused.session_id).catch(reportError)
    else if (chat.current) void reloadSecureChats()
    onClose()
  }

  return { send, cancel }
}

function Route({
  icon,
  title,
  urgent = false,
  children,
}: {
  icon: ReactNode
  title: string
  urgent?: boolean
  children: ReactNode
}) {
  return (
    <div className={cx('kivo-secure-invite__route', urgent && 'kivo-secure-invite__route--urgent')}>
      {icon}
      <div>
        <strong>{title}</strong>
        <p>{children}</p>
      </div>
    </div>
  )
}

function InviteDialog(props: InviteDialogProps) {
  const { lines, lineId, patientPhone } = props
  const practiceName = usePracticeName()
  const { data: contact, loading } = useLoad({
    key: ['messages', 'inviteContact', patientPhone],
    load: () => window.kivo.contacts.getByPhone(patientPhone),
  })
  // An empty address becomes undefined, so it counts as having no email.
  const email = contact?.email || undefined
  const { send, cancel } = useInvite(props, email)

  const { invite } = useReach(patientPhone, { lineId })
  // Only shown beside the email route. It doesn't stop the invite.
  const emailWish = permitFor('emailedInvite', { pref: useChannelPref(email) }).reason
  const sharersNote = useSharersNote({ phone: patientPhone })
  const emailPaused = useEmailPaused()
  const line = lines.find(({ id }) => id === lineId)
  const name = firstName(contact?.display_name)
  const shownName = name ?? formatPhone(patientPhone)
  // Text wins over email. A line that isn't in `lines` counts as one that can't text.
  const method = line?.sms_enabled ? 'sms' : email ? 'email' : null
  // For a text, only a "no" blocks the invite. Any other answer lets it through, with its reason
  // shown in the route. An email is blocked only by the pause, and without a method there is
  // nothing to send.
  const canInvite = method === 'sms' ? invite.may !== 'no' : method === 'email' && !emailPaused

  // Tests the same conditions in the same order as `method`, so the route shown is the one that
  // decides whether the button works. Change both together.
  const route = line?.sms_enabled ? (
    <Route icon={<MessageIcon size={20} />} title={`Invite by text to ${formatPhone(patientPhone)}`}>
      From {lineLabel(line)}
      {invite.reason && `. ${invite.reason}`}
      {sharersNote && <p>{sharersNote}</p>}
    </Route>
  ) : email ? (
    <Route icon={<MailIcon size={20} />} title={`Invite by email to ${email}`}>
      This line can’t text yet, so the invite goes by email. {emailWish}
    </Route>
  ) : (
    <Route icon={<AlertCircleIcon size={20} />} title="No way to send the invite" urgent>
      This line can’t text yet and {shownName} has no email. Add an email to the contact first.
    </Route>
  )
  const label = (
    <span className="kivo-secure-invite__send">
      <SendIcon size={15} />
      Send invite
    </span>
  )

  // Sending waits for the contact to load, because the chat is created with the contact's email
  // and an early click would leave it out.
  return (
    <Dialog
      centered
      title={`Secure chat with ${shownName}`}
      action={{ label, disabled: loading || !canInvite, onClick: send.run }}
      busy={send.busy}
      error={send.error}
      onClose={cancel}
    >
      <div className="kivo-secure-invite">
        <p>For anything private. Encrypted with your practice’s keys.</p>
        {loading ? <p className="kivo-secure-invite__route">Loading…</p> : route}
        {method === 'email' && emailPaused && (
          <Route icon={<AlertCircleIcon size={20} />} title="Email is paused" urgent>
            {shownName} gets no invite until Kivo has cleared your practice’s email. Call them instead.
          </Route>
        )}
        {!loading && method && (
          <figure className="kivo-secure-invite__preview">
            <figcaption>{name ? `What ${name} gets` : 'What they get'}</figcaption>
            <p>{inviteWording(method, practiceName)}</p>
          </figure>
        )}
        <p className="kivo-secure-invite__note">
          <ClockIcon size={14} /> Ends after 4 hours, or 1 hour with no messages.
        </p>
      </div>
    </Dialog>
  )
}

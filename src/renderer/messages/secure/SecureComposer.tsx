/*
 * Takes a text, or one photo with an optional caption, and sends it through
 * window.kivo.secureChat. A held photo decides the route: with one, the typed words become its
 * caption; without one, they go as a message of their own. Both routes clear the draft and report
 * the stored message's id to the parent, which refreshes the thread or starts the upload.
 * useAction runs either route, and canSend guards the button and the keyboard alike.
 */
import { useRef } from 'react'

import './secureComposer.css'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { isSent, type PreparedImage, type SecureChatMessage } from '#shared/messages/secureChat.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatComposer, ChatTool } from '#ui/chat/ChatComposer.tsx'
import { SECURE_FOOTER } from '#ui/chat/chatNotes.ts'
import { ChatSend } from '#ui/chat/ChatSend.tsx'
import { ComposerField } from '#ui/chat/ComposerField.tsx'
import { FileChooser } from '#ui/FileChooser.tsx'
import { LockIcon, PaperclipIcon, XIcon } from '#ui/icons/icons.ts'

import { IMAGE_ACCEPT } from './prepareImage.ts'
import { SECURE_COPY } from './secureChatCopy.ts'
import { usePickedPhoto } from './usePickedPhoto.ts'
import { tellOfUnsent } from './useSecureChats.ts'
import { useSecureDraft } from './useSecureDraft.ts'

/**
 * The live region stays in place even with no photo picked, since screen readers announce changes
 * inside a region they already know.
 */
function Attachment({ picked, drop }: ReturnType<typeof usePickedPhoto>) {
  return (
    <div aria-live="polite">
      {picked?.kind === 'preparing' && <p className="kivo-text-quiet kivo-secure-composer__note">Preparing photo…</p>}
      {picked?.kind === 'refused' && (
        <p className="kivo-text-quiet kivo-secure-composer__note" role="alert">
          {picked.text}
        </p>
      )}
      {picked?.kind === 'held' && (
        <div className="kivo-text-quiet kivo-secure-composer__photo">
          <img src={picked.previewUrl} alt="Photo to send" />
          <div className="kivo-secure-composer__about">
            <span className="kivo-text-cut kivo-secure-composer__name">{picked.image.name}</span>
            <span>
              <LockIcon size={12} /> Encrypted · location removed
            </span>
          </div>
          <ActionButton look="icon" aria-label="Remove photo" onClick={drop}>
            <XIcon size={14} />
          </ActionButton>
        </div>
      )}
    </div>
  )
}

interface SecureComposerProps {
  sessionId: string
  messages: SecureChatMessage[]
  /** A text has been stored, whatever became of it. */
  onTextSent: (messageId: string) => void
  /**
   * The photo is stored but not yet sent; the receiver has to start the sending.
   */
  onPhotoQueued: (messageId: string) => void
}

export function SecureComposer({ sessionId, messages, onTextSent, onPhotoQueued }: SecureComposerProps) {
  const { secureChat } = window.kivo
  const draft = useSecureDraft(sessionId, messages)
  const photo = usePickedPhoto()
  const picker = useRef<HTMLInputElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const held = photo.picked?.kind === 'held' ? photo.picked.image : null
  const preparing = photo.picked?.kind === 'preparing'

  // Works on the draft as it stood when Send was pressed. The trimmed words are sent, but the
  // draft gets the untrimmed ones, which are what the field held.
  async function sendText(typed: string) {
    const { message_id, status } = await secureChat.sendMessage(sessionId, typed.trim())
    onTextSent(message_id)
    // Words that went out leave the draft at once. Otherwise their removal is tied to the message
    // id, so they aren't lost while the outcome is open.
    if (isSent(status)) draft.remove(typed)
    else draft.removeOnceSent(message_id, typed)
    // The list is the one from the render that started the send, so the new message's own status
    // is checked separately. An older unsent message triggers the call even when this one went
    // through.
    if (!isSent(status) || messages.some((message) => !isSent(message.status))) tellOfUnsent()
    // Only an outright failure counts as not ok; an unconfirmed message doesn't, and its row
    // explains it instead.
    return { ok: status !== 'failed' }
  }

  async function sendPhoto(image: PreparedImage, typed: string) {
    // The photo and caption are cleared only after queueing succeeds. If this throws, both stay in
    // the composer for another try.
    const { message_id } = await secureChat.queueImage(sessionId, image, typed.trim())
    photo.drop()
    draft.remove(typed)
    onPhotoQueued(message_id)
  }

  const send = useAction((): Promise<unknown> => (held ? sendPhoto(held, draft.text) : sendText(draft.text)), {
    failure: held ? SECURE_COPY.photoFailed : SECURE_COPY.textFailed,
  })
  // A photo with a blank caption can go, but spaces alone can't. While a new photo is being
  // prepared nothing can be sent, so the text doesn't leave without it.
  const canSend = (held !== null || draft.text.trim() !== '') && !preparing && !send.busy

  function handleSend() {
    // The keyboard shortcut gets here without passing the disabled button, so the check is needed
    // here too.
    if (!canSend) return
    send.run()
    field.current?.focus()
  }

  return (
    <ChatComposer
      above={<Attachment {...photo} />}
      foot={
        <>
          <LockIcon size={12} />
          {SECURE_FOOTER}
        </>
      }
    >
      <FileChooser
        ref={picker}
        accept={IMAGE_ACCEPT}
        onChoose={(file) => {
          photo.handlePick(file)
          field.current?.focus()
        }}
      />
      <ChatTool label="Add a photo" disabled={send.busy || preparing} onClick={() => picker.current?.click()}>
        <PaperclipIcon size={18} />
      </ChatTool>
      <ComposerField
        ref={field}
        autoFocus
        aria-label="Secure message"
        placeholder={held ? 'Add a caption (optional)…' : 'Message securely…'}
        maxRows={5}
        submitKey="mod-enter"
        value={draft.text}
        onChange={draft.set}
        onSubmit={handleSend}
      />
      <ChatSend title="Send (Cmd/Ctrl+Enter)" disabled={!canSend} busy={send.busy} onClick={handleSend} />
    </ChatComposer>
  )
}

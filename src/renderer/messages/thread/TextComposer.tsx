/*
 * Keeps the written words in local state and saves them as a draft with each change. Chosen files
 * and texts under way live in stores under the conversation's id, so they outlast the component.
 * Sending empties the field first and goes on in the background. Words that couldn't be sent
 * return through `onReturned` and are put ahead of whatever was typed since.
 */
import { useEffect, useRef, useState, type RefObject } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { loadDraft, saveDraft } from '#renderer/data/saving/drafts.ts'
import { QuickReplyMenu } from '#renderer/messages/texting/QuickReplyMenu.tsx'
import { SendLater } from '#renderer/messages/texting/SendLater.tsx'
import { ENTER_HINT } from '#renderer/messages/texting/sendTexts.ts'
import { isNamedSender } from '#shared/clients/phone.ts'
import type { ConversationRecord } from '#shared/messages/messages.ts'
import { firstName } from '#shared/values/words.ts'
import { ChatComposer, ChatTool } from '#ui/chat/ChatComposer.tsx'
import { TEXTS_NOT_ENCRYPTED } from '#ui/chat/chatNotes.ts'
import { ChatSend } from '#ui/chat/ChatSend.tsx'
import { ComposerField } from '#ui/chat/ComposerField.tsx'
import { FileChooser } from '#ui/FileChooser.tsx'
import { PaperclipIcon } from '#ui/icons/icons.ts'
import { useToast } from '#ui/useToast.ts'

import { addFiles } from './attachedFiles.ts'
import { AttachedStrip } from './AttachedStrip.tsx'
import { conversationDraftKey, draftFiles, joinTexts, onReturned, outbox, sendWritten } from './outbox.ts'

/**
 * One constant, so that `files` stays the same array between renders while nothing is attached.
 */
const NO_FILES: File[] = []

export interface TextComposerProps {
  conv: ConversationRecord
  name: string
  lineName: string
  /**
   * Belongs to the parent, which places the first focus through it. Here it serves to give focus
   * back after sending or choosing files.
   */
  field: RefObject<HTMLTextAreaElement | null>
  onServerRefusal: (text: string) => void
}

/** Holds what is being written, so that a keystroke renders nothing else. */
export function TextComposer({ conv, name, lineName, field, onServerRefusal }: TextComposerProps) {
  const toast = useToast()
  const draftKey = conversationDraftKey(conv.id)
  // The draft is read once, on mount. Another conversation gets its own draft only because it
  // mounts a new composer.
  const [text, setText] = useState(() => loadDraft(draftKey))
  const files = useStore(draftFiles, (all) => all[conv.id]) ?? NO_FILES
  // Copies the other entries along, as the store holds the files of all conversations.
  const setFiles = (next: File[]) => draftFiles.set((all) => ({ ...all, [conv.id]: next }))
  const [laterOpen, setLaterOpen] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)
  const sending = useStore(outbox, (all) => all[conv.id] !== undefined)
  const body = text.trim()
  // One text at a time per conversation. Spaces alone can't be sent, files without words can.
  const canSend = !sending && (body !== '' || files.length > 0)

  /** A quick reply on its own isn't worth keeping as a draft. */
  function write(next: string, { isOnlyQuickReply = false } = {}) {
    // The state draws the field and the draft outlasts it. Both must change together, or a
    // reopened pane would show older words.
    setText(next)
    saveDraft(draftKey, isOnlyQuickReply ? '' : next)
  }

  useEffect(
    () =>
      onReturned(conv.id, (unsent) => {
        // Reads the field itself, because this effect doesn't run again per keystroke and `text`
        // would be out of date here. "First" returning while the field holds "Second" gives both,
        // on two lines.
        const next = joinTexts(unsent, field.current?.value ?? '')
        setText(next)
        saveDraft(draftKey, next)
      }),
    [conv.id, draftKey, field],
  )

  // Null means now, and the send-later menu passes a time.
  function handleSend(sendAt: number | null = null) {
    // Enter in the field also leads here, and that isn't held back by the disabled button.
    if (!canSend) return
    // `body` and `files` still hold this render's values, so emptying the field and the strip
    // takes nothing away from the send below.
    write('')
    setFiles([])
    field.current?.focus()
    void sendWritten(conv, { body, files }, sendAt, toast).then((refusal) => refusal && onServerRefusal(refusal))
  }

  function attach(...chosen: File[]) {
    // Returns the whole list, with the files already there, which is why it replaces the old one.
    const added = addFiles(files, chosen)
    setFiles(added.files)
    for (const warning of added.warnings) toast.warning(warning)
    field.current?.focus()
  }

  function remove(file: File) {
    // Compares the file objects, so of two files with the same name only the chosen one goes.
    setFiles(files.filter((one) => one !== file))
    field.current?.focus()
  }

  // A name that starts like a number, such as "(503) 555-0211", makes the placeholder say "them"
  // instead of a first name. A quick reply counts as the only content if the field was blank
  // before it was put in.
  return (
    <ChatComposer
      above={files.length > 0 && <AttachedStrip files={files} onRemove={remove} />}
      foot={
        <span>
          {lineName && (
            <>
              From <b>{lineName}</b> ·{' '}
            </>
          )}
          {TEXTS_NOT_ENCRYPTED}
        </span>
      }
    >
      <FileChooser ref={chooser} accept="image/*,video/mp4,audio/mpeg" multiple onChoose={attach} />
      <ComposerField
        ref={field}
        aria-label={`Text ${name}`}
        placeholder={`Text ${/^[(+]?\d/.test(name) || isNamedSender(conv.contact_phone) ? 'them' : firstName(name)}…`}
        title={ENTER_HINT}
        value={text}
        onChange={write}
        onSubmit={handleSend}
      />
      <ChatTool label="Attach files" onClick={() => chooser.current?.click()}>
        <PaperclipIcon size={18} />
      </ChatTool>
      <QuickReplyMenu field={field} onInsert={(next) => write(next, { isOnlyQuickReply: body === '' })} />
      <SendLater
        open={laterOpen}
        onOpenChange={setLaterOpen}
        disabled={!canSend || files.length > 0}
        disabledReason={files.length > 0 ? 'Send later works for text only' : 'Write a text first'}
        onSchedule={handleSend}
      />
      <ChatSend disabled={!canSend} busy={sending} quiet={laterOpen} title={ENTER_HINT} onClick={handleSend} />
    </ChatComposer>
  )
}

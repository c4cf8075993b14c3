/*
 * Holds the state around a new text and picks what fills the pane: a blocked panel, the summary of
 * a text to many, or the form. The form reports through callbacks, and the state they set here
 * decides the next body. The recipients are kept here and not in the form, so that the summary and
 * the toasts can still name people once the form is gone.
 */
import { useState } from 'react'

import './newText.css'
import { newTextBlocked } from '#renderer/messages/texting/textingBlocks.ts'
import { currentTextingPause, formatResumeTime, textingPausedNotice } from '#renderer/messages/texting/textingPause.ts'
import { useSenderLine } from '#renderer/messages/texting/useSenderLine.ts'
import { myLines, type LineRecord } from '#shared/lines/lines.ts'
import { andList } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatHeader, ChatPane } from '#ui/chat/ChatPane.tsx'
import { XIcon } from '#ui/icons/icons.ts'
import { useMounted } from '#ui/useMounted.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import { BlockedPanel } from './BlockedPanel.tsx'
import { NewTextForm } from './NewTextForm.tsx'
import { NewTextSummary } from './NewTextSummary.tsx'
import { useRecipients } from './useRecipients.ts'
import type { SendReports, SendSummary } from './useSendNewText.ts'

export interface NewTextProps extends Pick<SendReports, 'onSent'> {
  lines: LineRecord[]
  initialPhone: string | null
  initialLineId?: string | undefined
  onClose: () => void
  /** Called with the id of a secure chat that was started instead. */
  onSecureChat: (sessionId: string) => void
}

/** A new text to one person or to many. */
export function NewText({ lines, initialPhone, initialLineId, onClose, onSent, onSecureChat }: NewTextProps) {
  const { textLines, line, setLineId } = useSenderLine(lines, initialLineId)
  const to = useRecipients(line?.id, initialPhone)
  // Read on the first render, so a pause that is already running shows its panel before anything
  // is typed.
  const [pausedUntil, setPausedUntil] = useState(() => currentTextingPause())
  const [unsent, setUnsent] = useState<string>()
  const [summary, setSummary] = useState<SendSummary | null>(null)
  const isOpen = useMounted()
  const toast = useToast()

  /** A text to many takes a while, and whoever has gone on to another page must still learn who didn't get it. */
  function showSummary(result: SendSummary) {
    if (isOpen()) return setSummary(result)
    // The labels are looked up through the closure, which still works after the page has been
    // unmounted.
    const names = result.leftOut.map(({ phone }) => to.label(phone))
    if (names.length === 0) return toast.success(result.title)
    toast.warning(`${result.title}. ${andList(names)} won’t get it.`, UNTIL_READ)
  }

  function showPause(words: string) {
    // Asks again, because the state may be older than the refusal. If no pause is found, `until`
    // is null, so the form stays and no toast appears.
    const until = currentTextingPause()
    setPausedUntil(until)
    setUnsent(words)
    if (until && !isOpen()) toast.warning(`The text wasn’t sent. ${textingPausedNotice(until).body}`, UNTIL_READ)
  }

  // Once there is a summary the send is over, so the header's X and the Done button both end
  // through `onSent` instead of `onClose`.
  const close = summary ? () => void onSent(null) : onClose

  function body() {
    // The missing line is checked before the pause, and its panel is handed the pause as `limit`.
    // `noLine` is true just when `myLines` finds none, which differs from having lines that can't
    // text.
    const limit = pausedUntil === null ? null : { resumesAt: formatResumeTime(pausedUntil) }
    if (textLines.length === 0)
      return <BlockedPanel {...newTextBlocked({ noLine: myLines(lines).length === 0, limit })} />
    if (pausedUntil !== null) {
      const notice = textingPausedNotice(pausedUntil)
      return <BlockedPanel title={notice.title} lead={notice.body} unsent={unsent} />
    }
    if (summary) return <NewTextSummary summary={summary} label={to.label} onDone={close} />
    return (
      <NewTextForm
        to={to}
        textingLines={textLines}
        line={line}
        onLine={setLineId}
        onSent={onSent}
        onSecureChat={onSecureChat}
        onPaused={showPause}
        onSummary={showSummary}
      />
    )
  }

  return (
    <ChatPane>
      <ChatHeader title="New text">
        <ActionButton look="icon" aria-label="Close" title="Close" onClick={close}>
          <XIcon size={18} />
        </ActionButton>
      </ChatHeader>
      <div className="kivo-scrollarea">
        <div className="kivo-new-text">{body()}</div>
      </div>
    </ChatPane>
  )
}

import { useState } from 'react'

import './newText.css'
import { newTextBlocked } from '#renderer/messages/texting/textingBlocks.ts'
import { currentTextingPause, formatResumeTime, textingPausedNotice } from '#renderer/messages/texting/textingPause.ts'
import { useSenderLine } from '#renderer/messages/texting/useSenderLine.ts'
import { myLines, type LineRecord } from '#shared/lines/lines.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatHeader, ChatPane } from '#ui/chat/ChatPane.tsx'
import { XIcon } from '#ui/icons/icons.ts'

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
}

/** A new text to one person or to many. */
export function NewText({ lines, initialPhone, initialLineId, onClose, onSent }: NewTextProps) {
  const { textLines, line, setLineId } = useSenderLine(lines, initialLineId)
  const to = useRecipients(line?.id, initialPhone)
  const [pausedUntil, setPausedUntil] = useState(() => currentTextingPause())
  const [unsent, setUnsent] = useState<string>()
  const [summary, setSummary] = useState<SendSummary | null>(null)
  const close = summary ? () => void onSent(null) : onClose

  function body() {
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
        onPaused={(words) => {
          setPausedUntil(currentTextingPause())
          setUnsent(words)
        }}
        onSummary={setSummary}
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

/*
 * Offers the practice's quick replies in a dropdown and puts the picked one into a text area. The
 * parent owns the text: the value and selection are read from the field, the combined text goes to
 * onInsert, and the caret is set afterwards.
 */
import { Dropdown } from 'antd'
import { useState, type RefObject } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { ChatTool } from '#ui/chat/ChatComposer.tsx'
import { consume } from '#ui/consume.ts'
import { MessageReplyIcon } from '#ui/icons/icons.ts'

import { insertQuickReply } from './insertQuickReply.ts'

export interface QuickReplyMenuProps {
  /** The text area that a reply goes into, at its selection. */
  field: RefObject<HTMLTextAreaElement | null>
  /** Hears the whole new text. */
  onInsert: (text: string) => void
}

/** Shown only when the practice has quick replies. */
export function QuickReplyMenu({ field, onInsert }: QuickReplyMenuProps) {
  const [open, setOpen] = useState(false)
  const { data: replies = [] } = useLoad({
    key: ['messages', 'quickReplies'],
    load: () => window.kivo.quickReplies.list(),
    live: { signals: ['quick-replies'], focus: false, pollMs: false },
    freshMs: MINUTE_MS,
  })
  // This also holds until the first load is done. It has to stay below the hooks, which React
  // needs to run in the same order on each render.
  if (replies.length === 0) return null

  function pickQuickReply(body: string) {
    const area = field.current
    if (!area) return
    const { text, caret } = insertQuickReply(area.value, body, area.selectionStart, area.selectionEnd)
    onInsert(text)
    // The parent has to render the new text first. Before that, a caret beyond the old text would
    // be cut back to its end, and a changed value would move the caret again.
    requestAnimationFrame(() => {
      area.focus()
      area.setSelectionRange(caret, caret)
    })
  }

  const items = replies.map(({ id, label, body }) => ({
    key: id,
    label: <span title={body}>{label}</span>,
    onClick: () => pickQuickReply(body),
  }))
  return (
    <Dropdown
      open={open}
      onOpenChange={setOpen}
      trigger={['click']}
      placement="topRight"
      autoFocus
      destroyOnHidden
      menu={{ items, style: { maxHeight: '50vh', overflowY: 'auto' }, onClick: ({ domEvent }) => consume(domEvent) }}
    >
      <ChatTool label="Quick replies" aria-haspopup="menu" aria-expanded={open}>
        <MessageReplyIcon size={18} />
      </ChatTool>
    </Dropdown>
  )
}
